/*
 * Changes a visible report while the host looks at it from inside the library. The fixture
 * registers host services and an event handler, and both call look(), which paints the window and
 * reads an attribute, so a half-finished change would be used at the moment it exists. The tests
 * then check what must follow from a change: scroll positions, expressions that refer to each
 * other, and filters. open() has to come before any other use of the control.
 */
#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "rowvane/rowvane.h"
#include "tests/support/compile_control.h"
#include "tests/support/with_values.h"

// A host program modifies a running report, and reads it whenever the library calls the program.

namespace {

struct DefinitionChanges : testing::Test {
    void SetUp() override {
        // The library asks findFunction about a function name that it doesn't know, such as mine
        // in a test below. Looking at the report from there reaches into the middle of rvModify.
        // The function counts as numeric, and its value is 1.
        const RVHostServices services{
            .size = sizeof services,
            .findFunction = [](void* test, const char16_t*, const int32_t*, int32_t) -> int32_t {
                static_cast<DefinitionChanges*>(test)->look();
                return RV_NUMBER;
            },
            .callFunction = [](void*, const char16_t*, const RVFunctionValue*, int32_t,
                               RVFunctionValue* result) { *result = {.type = RV_NUMBER, .number = 1}; }};
        rvSetHostServices(this, &services);
    }
    // A test that frees the control itself must set the pointer to null, or it would be freed
    // twice.
    void TearDown() override { rvFree(control); }

    // Opens 200 rows with a text and a number in a window of 600 by 300 pixels.
    void open(const std::u16string& settings, const std::u16string& objects = u"") {
        std::u16string rows;
        for (int row = 1; row <= 200; ++row) {
            const std::string number = std::to_string(row);
            const std::u16string text(number.begin(), number.end());
            // Writes the rows as one list of values, with a comma before each row but the first:
            // "x1",1,"x2",2 and so on.
            rows += (row > 1 ? u",\"x" : u"\"x") + text + u"\"," + text;
        }
        // The contents are larger than the window, so both directions can scroll: the rows take
        // 200 * 20 = 4000 pixels in height, and f2 ends at 510 + 700 = 1210.
        control = compileControl(this, withValues({settings, rows, objects}, uR"(
            release 10.5; rowvane(units=1 {}) detail(height=20)
            table(column=(type=char(10) name=a dbname="a")
                column=(type=number name=n dbname="n")
                retrieve="SELECT a, n FROM t")
            data({})
            column(name=f1 band=detail id=1 x="0" y="0" width="500" height="18" tabsequence=10)
            column(name=f2 band=detail id=2 x="510" y="0" width="700" height="18" tabsequence=20)
            text(name=t1 band=detail text="t" x="200" y="0" width="60" height="18")
            {})"));
        // From here on the control is addressed by the handle that the window creation returns.
        control = rvCreateWindow(u"", u"", RV_STYLE_VISIBLE, 0, 0, 600, 300, nullptr, 0, nullptr, control);
        DS_SetNotifyFunc(control, [](RVHandle, uint32_t, uintptr_t, intptr_t, void* test) {
            static_cast<DefinitionChanges*>(test)->look();
            return 0;
        });
        // Paints once before any change, so that a later change meets a report that has already
        // been laid out.
        look();
    }
    // The picture and the answer are thrown away. What counts is that reading works at this
    // moment, and the counter proves that it happened.
    void look() {
        std::vector<uint32_t> pixels(600 * 300);
        const RVPixels device{pixels.data(), 600, 300, 600};
        const RVRect all{0, 0, 600, 300};
        rvPaintDC(control, &device, &all);
        describe(u"rowvane.table.gridcolumns");
        ++looks;
    }
    std::u16string modify(const char16_t* statements) const { return taken(rvModify(control, statements)); }
    std::u16string describe(const char16_t* request) const { return taken(rvDescribe(control, request)); }
    std::u16string taken(char16_t* text) const {
        const std::u16string answer = text ? text : u"";
        rvStgFree(control, text);
        return answer;
    }

    RVHandle control = nullptr;
    int looks = 0;
};

// The text ends with a space, so several fields can be joined with +.
std::u16string field(const char16_t* name, const char16_t* expression) {
    return withValues({name, expression},
                      uR"(compute(name={} band=detail expression="{}" x="0" y="0" width="9" height="9") )");
}

}  // namespace

TEST_F(DefinitionChanges, LeaveNoTraceOfADestroyedObject) {
    // Each change destroys f1 and then does something that calls the host in the same statement
    // list: scrolling, replacing the table, or compiling an expression with an unknown function.
    const struct {
        const char16_t *before, *change;
    } cases[] = {{u"", u"destroy f1 rowvane.horizontalscrollposition=60"},
                 {u"rowvane.querymode=yes",
                  uR"(destroy f1 table(column=(type=number name=n dbname="n") retrieve="SELECT n FROM t"))"},
                 {u"", u"destroy f1 t1.x=\"0~tmine(n)\""}};
    for (const auto& [before, change] : cases) {
        open(u"processing=1");
        EXPECT_EQ(modify(before), u"");
        // Forgets the looks during opening, so the check below counts those during the change.
        looks = 0;
        EXPECT_EQ(modify(change), u"");
        EXPECT_GT(looks, 0) << testing::PrintToString(std::u16string(change));
        rvFree(control);
    }
    // Each pass has freed its own control, and TearDown must not free the last one again.
    control = nullptr;
}

TEST_F(DefinitionChanges, ScrollInTheNewLayout) {
    open(u"");
    // The position must be checked against the new height. With 100 pixels the rows take 20000, so
    // 9000 fits, but the old 4000 pixels would have cut it off.
    EXPECT_EQ(modify(u"rowvane.detail.height=100 rowvane.verticalscrollposition=9000"), u"");
    EXPECT_EQ(describe(u"rowvane.verticalscrollposition"), u"9000");
    // Before the change the width of 1210 leaves 610 to scroll in a window of 600. The wider text
    // ends at 200 + 2000 = 2200, which makes 900 possible.
    EXPECT_EQ(modify(u"t1.width=\"2000\" rowvane.horizontalscrollposition=900"), u"");
    EXPECT_EQ(describe(u"rowvane.horizontalscrollposition"), u"900");
}

TEST_F(DefinitionChanges, UpdateEverythingThatDependsOnAName) {
    // A chain of names: r uses q, q uses p, and p uses the column n. A change at the far end has
    // to reach r.
    open(u"", field(u"p", u"n") + field(u"q", u"'v' + p") + field(u"r", u"q + '!'"));
    // The shown text is that of r in row 1, where a is x1 and n is 1. Destroying column a breaks
    // the chain, and creating it again gives an empty result, since the new column has no data.
    // The last change makes q independent of p.
    const struct {
        std::u16string change, shown;
    } cases[] = {{u"p.expression=\"'s'\"", u"vs!"},
                 {u"p.expression=\"n\"", u"v1!"},
                 {u"destroy p create " + field(u"p", u"a"), u"vx1!"},
                 {u"destroy column a", u"!"},
                 {u"create tablecolumn(type=char(10) name=a dbname=\"a\")", u""},
                 {u"q.expression=\"string(n)\"", u"1!"}};
    // If the expression can't be evaluated, the answer is that for an invalid request.
    for (const auto& [change, shown] : cases) {
        EXPECT_EQ(modify(change.c_str()), u"");
        EXPECT_EQ(describe(u"evaluate('r',1)"), shown) << testing::PrintToString(change);
    }
}

// A filter can be set to the text that a request has returned.
TEST_F(DefinitionChanges, AcceptAFilterAsItIsReturned) {
    open(u"");
    for (const char16_t* filter : {u"a = \"x5\"", u"a = 'x~\"5' or n = 5"}) {
        EXPECT_EQ(rvSetFilter(control, filter), 0);
        // The returned text has its quotes escaped, and setting it must give the same filter. Both
        // filters match row 5 alone, the second one through n = 5, because no text contains a
        // quote.
        EXPECT_EQ(rvSetFilter(control, describe(u"rowvane.table.filter").c_str()), 0);
        rvFilter(control);
        EXPECT_EQ(rvRowCount(control), 1);
    }
}

TEST_F(DefinitionChanges, IgnoreAFilterWhoseColumnIsDestroyed) {
    open(u"");
    rvSetFilter(control, u"a > 'x5'");
    // The comparison is one of texts, so x6 and x50 pass, for example.
    EXPECT_GT(rvFilter(control), 0);
    EXPECT_EQ(modify(u"destroy column a"), u"");
    rvFilter(control);
    // The filter can't be evaluated without its column, so all 200 rows come back instead of none.
    EXPECT_EQ(rvRowCount(control), 200);
}
