/*
 * Checks the settings for generated web output in two ways: specified in statements of a
 * definition, and changed in a report that is already compiled. The two ways accept different
 * things, so a setting may be allowed in one and refused in the other. Both tests compile a new
 * instance for each row and read the result back with describeProperties, so rows don't affect
 * each other.
 */
#include "xml/web_settings.h"

#include <gtest/gtest.h>

#include "core/definition/compile.h"
#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "platform/text/text.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

// Returns null if the definition is refused, so callers must check before they dereference an
// instance built from doubtful settings.
std::unique_ptr<RVInstance> compile(std::u16string_view settings) {
    return compileDefinition(withValues({settings}, uR"(
        release 10.5; rowvane()
        table(column=(type=long name=id dbname="id"))
        {})"));
}

}  // namespace

TEST(WebSettings, ReturnWhatTheirStatementsSpecify) {
    // A setting without a value answers ?, and a property that can't be read answers !. In "1!"
    // the 1 is the value of inline, and the ! for paging follows without a line break.
    const struct {
        const char16_t* settings;
        const char16_t* request;
        const char* answer;
    } cases[] = {
        {u"", u"rowvane.htmlgen.browser rowvane.htmlgen.pagingmethod rowvane.htmlgen.displayonly",
         "?\nPostBack!\nno"},
        // A second statement replaces the first one.
        {uR"(htmlgen(browser="a" pagesize="5") htmlgen(pagesize="6"))",
         u"rowvane.htmlgen.pagesize rowvane.htmlgen.browser", "6\n?"},
        {u"htmlgen(pagingmethod=3)", u"rowvane.htmlgen.pagingmethod", "?"},
        {uR"(htmlgen(selflink="p" selflinkargs="a='id'"))",
         u"rowvane.htmlgen.selflink rowvane.htmlgen.selflinkargs", "p\na='id'"},
        {u"xmlgen(paging=3 inline=\"1\")", u"rowvane.xmlgen.inline rowvane.xmlgen.paging", "1!"},
        {u"", u"rowvane.htmlgen.rendergobsinzeroheightband", "!"},
    };
    for (auto& c : cases) {
        auto instance = compile(c.settings);
        ASSERT_NE(instance, nullptr) << toUtf8(c.settings);
        EXPECT_EQ(toUtf8(describeProperties(*instance, c.request)), c.answer) << toUtf8(c.settings);
    }
    // This property returns the whole page.
    const std::u16string page =
        describeProperties(*compile(u"htmltable(stylesheet=\"s\")"), u"rowvane.htmltable.stylesheet");
    // The temporary instance is already gone here; page holds its own text.
    EXPECT_TRUE(page.starts_with(u"<style>")) << toUtf8(page);
    // Settings of a running control can't be set in a statement.
    for (const char16_t* refused :
         {u"htmlgen(fourglweb=yes)", u"htmlgen(displayonly=yes)", u"jsgen(inline=\"1\")"})
        EXPECT_EQ(compile(refused), nullptr) << toUtf8(refused);
}

TEST(WebSettings, ChangeWithinTheirLimits) {
    // A refused change leaves the default, so pagingmethod=3 answers PostBack! here, although a
    // statement accepts the same 3 and then answers ?. Constants need their exclamation mark:
    // Callback! works, callback doesn't. The row for rendergobsinzeroheightband asks for browser
    // instead, because that property can be set but not read.
    const struct {
        const char16_t* change;
        const char16_t* request;
        const char* answer;
        bool fails = false;
    } cases[] = {
        {u"htmlgen.fourglweb=yes", u"htmlgen.fourglweb", "yes"},
        {u"htmlgen.pagingmethod=Callback!", u"htmlgen.pagingmethod", "Callback!"},
        {u"htmlgen.pagingmethod=callback", u"htmlgen.pagingmethod", "PostBack!", true},
        {u"htmlgen.pagingmethod=3", u"htmlgen.pagingmethod", "PostBack!", true},
        {u"htmlgen.rendergobsinzeroheightband=no", u"htmlgen.browser", "?"},
        {u"htmltable.width=12", u"htmltable.width", "12"},
        {u"htmltable.stylesheet=\"s\"", u"htmltable.width", "?", true},
    };
    for (auto& c : cases) {
        auto instance = compile(u"");
        EXPECT_EQ(!modifyProperties(*instance, std::u16string(u"rowvane.") + c.change).empty(), c.fails)
            << toUtf8(c.change);
        EXPECT_EQ(toUtf8(describeProperties(*instance, std::u16string(u"rowvane.") + c.request)), c.answer)
            << toUtf8(c.change);
    }
}
