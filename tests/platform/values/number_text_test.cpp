#include "platform/values/number_text.h"

#include <gtest/gtest.h>

#include "platform/settings.h"
#include "platform/text/text.h"

using namespace rowvane;

TEST(NumberText, ChecksAndPreparesRegionalNumbers) {
    struct Case {
        std::u16string_view text;
        bool english, german, french;
        std::u16string_view preparedInGerman;
    } cases[] = {
        {u" -1234.5 ", true, false, false, u"-12345"},
        {u"-1234,5", false, true, true, u"-1234.5"},
        {u"1,234,567.25", true, false, false, u"1.234.56725"},
        {u"1.234.567,25", false, true, false, u"1234567.25"},
        {u"1 234,25", false, false, true, u"1 234.25"},
        {u"1\u202F234,25", false, false, true, u"1\u202F234.25"},
        {u"1,5", false, true, true, u"1.5"},
        {u"0.564", true, false, false, u"0564"},
        {u"-0,564", false, true, true, u"-0.564"},
        {u"001,234", true, true, true, u"001.234"},
        {u"12e-3", true, true, true, u"12e-3"},
        {u"1.234e-3", true, false, false, u"1234e-3"},
        {u"", false, false, false, u""},
        {u"-", false, false, false, u"-"},
        {u"1e", false, false, false, u"1e"},
        {u"0x10", false, false, false, u"0x10"},
        {u"nan", false, false, false, u"nan"},
        {u"1 2", false, false, false, u"1 2"},
    };
    auto marks = [](const char16_t* decimal, const char16_t* group) {
        settings().set(u"intl", u"sDecimal", decimal);
        settings().set(u"intl", u"sThousand", group);
    };
    for (const Case& c : cases) {
        settings().reset();
        EXPECT_EQ(shrNumberTextPrepare(c.text).isValid, c.english) << toUtf8(c.text);
        marks(u",", u"\u00A0");
        EXPECT_EQ(shrNumberTextPrepare(c.text).isValid, c.french) << toUtf8(c.text);
        marks(u",", u".");
        EXPECT_EQ(shrNumberTextPrepare(c.text).isValid, c.german) << toUtf8(c.text);
        EXPECT_EQ(shrNumberTextPrepare(c.text, NumberForm::Invariant).isValid, c.english) << toUtf8(c.text);
        EXPECT_EQ(shrNumberTextPrepare(c.text).text, c.preparedInGerman) << toUtf8(c.text);
    }
    // A literal in a definition always has a decimal point.
    EXPECT_EQ(shrNumberTextPrepare(u"1234.5", NumberForm::Either).text, u"1234.5");
    EXPECT_EQ(shrNumberTextPrepare(u"1.234,5", NumberForm::Either).text, u"1234.5");
    EXPECT_EQ(shrNumberTextPrepare(u"1,234.5", NumberForm::Invariant).text, u"1234.5");
    marks(u".", u"’");
    EXPECT_EQ(shrNumberTextPrepare(u"1'234.50").text, u"1234.50");  // Swiss keyboards have no "’"
    settings().reset();
}
