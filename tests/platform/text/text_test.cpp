#include "platform/text/text.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

using namespace rowvane;

TEST(Text, ConvertsCaseWithoutChangingTheLength) {
    EXPECT_EQ(toUpper(u"stra\u00DFe \u00E9\u0451"), u"STRA\u00DFE \u00C9\u0401");
    EXPECT_EQ(toLower(u"\u00C9\u0401 Z\xD800"), u"\u00E9\u0451 z\xD800");
}

TEST(Text, ComparesLowerCaseLettersIfCaseIsIgnored) {
    const char16_t* order[] = {u"a", u"a.b", u"A1", u"a_", u"AB", u"b"};
    for (std::size_t i = 0; i + 1 < std::size(order); ++i) {
        EXPECT_LT(compareCaseBlind(order[i], order[i + 1]), 0) << i;
        EXPECT_GT(compareCaseBlind(order[i + 1], order[i]), 0) << i;
    }
    EXPECT_TRUE(equalCaseBlind(u"\u00C4x", u"\u00E4X"));
}

TEST(Text, SortsAlphabetically) {
    const char16_t* order[] = {u"",          u"_a",        u"1",     u"a",       u"A",           u"\u00E1",
                               u"\u00C1",    u"ab",        u"Ab",    u"\u00E1b", u"b",           u"cote",
                               u"cot\u00E9", u"c\u00F4te", u"Cote1", u"strasse", u"stra\u00DFe", u"strassen",
                               u"z",         u"\u0436",    u"\u4E00"};
    for (std::size_t i = 0; i < std::size(order); ++i) {
        for (std::size_t j = 0; j < std::size(order); ++j) {
            EXPECT_EQ(compareUserOrder(order[i], order[j]), i < j ? -1 : i > j) << i << " " << j;
        }
    }
    // The order of the letters as numbers agrees with the comparison of texts.
    for (std::u16string_view a : order) {
        for (std::u16string_view b : order) {
            for (std::size_t known = 0; known <= commonLetters(a, b); ++known) {
                if (userOrderLetters(a, known) >= userOrderLetters(b, known)) continue;
                EXPECT_LT(compareUserOrder(a, b), 0) << toUtf8(a) << " " << toUtf8(b) << " " << known;
            }
        }
    }
    EXPECT_LT(userOrderLetters(u"Customer Ab", 9), userOrderLetters(u"CUSTOMER ac", 9));
    EXPECT_EQ(userOrderLetters(u"x e\u0301a", 2), userOrderLetters(u"x EA", 2));
    // These texts have the same letters in different encodings. They aren't identical.
    EXPECT_NE(compareUserOrder(u"\u00E9", u"e\u0301"), 0);
    EXPECT_LT(compareUserOrder(u"e\u0301", u"f"), 0);
}

TEST(Text, ReadsLeadingNumbers) {
    struct Case {
        const char16_t* text;
        double value;
        std::size_t length;
    } cases[] = {
        {u" -12.50x", -12.5, 7},
        {u".5", 0.5, 2},
        {u"1e3e", 1000, 3},
        {u"1e", 1, 1},
        {u"1e+", 1, 1},
        {u"", 0, 0},
        {u"-", 0, 0},
        {u".", 0, 0},
        {u"x1", 0, 0},
        {u"1,5", 1, 1},
        {u"0.1", 0.1, 3},
        {u"0.30000000000000004", 0.30000000000000004, 19},
        {u"123456789012345678901234567890", 1.2345678901234568e29, 30},
        {u"1e400", std::numeric_limits<double>::infinity(), 5},
        {u"1e-400", 0, 6},
        {u"1.7976931348623157e308", 1.7976931348623157e308, 22},
        {u"9007199254740993", 9007199254740992.0, 16},
    };
    for (const Case& test : cases) {
        std::size_t length = 99;
        EXPECT_EQ(textToDouble(test.text, &length), test.value);
        EXPECT_EQ(length, test.length);
    }
    EXPECT_EQ(textToLong(u" -99999999999999999999x"), INT32_MIN);
    EXPECT_EQ(textToLong(u"+12.9"), 12);
    EXPECT_EQ(textToULong(u"4294967296"), UINT32_MAX);
    EXPECT_EQ(textToULong(u"-1"), 0u);
}

TEST(Text, ScalesWithRounding) {
    EXPECT_EQ(mulDiv(3, 1, 2), 2);
    EXPECT_EQ(mulDiv(-3, 1, 2), -2);
    EXPECT_EQ(mulDiv(3, 1, -2), -2);
    EXPECT_EQ(mulDiv(INT32_MAX, 3, 3), INT32_MAX);
    EXPECT_EQ(mulDiv(INT32_MAX, 2, 1), -1);
    EXPECT_EQ(mulDiv(1, 1, 0), -1);
}

TEST(Text, TrimsAndLabels) {
    EXPECT_EQ(shrStrTrimChar(u"  a  "), u"  a");
    EXPECT_EQ(trimSpace(u"\t a b \r\n"), u"a b");
    EXPECT_EQ(shrMakeLabel(u"order_date id"), u"Order Date Id");
    EXPECT_EQ(shrMakeLabel(u"ORDER_ID"), u"Order Id");
    for (const auto& [name, label] : {std::pair(u"shipTo", u"Ship To"),
                                      {u"UnitsInStock", u"Units In Stock"},
                                      {u"CustomerID", u"Customer ID"},
                                      {u"PayPal fee", u"PayPal Fee"},
                                      {u"MwSt", u"MwSt"},
                                      {u"iPhone", u"IPhone"}})
        EXPECT_EQ(shrMakeLabel(name), label);
}

TEST(Text, ConvertsUtf8BothWays) {
    std::u16string text = u"a\u00E9\u4E00\U0001F600";
    text += u'\0';
    EXPECT_EQ(fromUtf8(toUtf8(text)), text);
    EXPECT_EQ(toUtf8(u"\xD800z"), "\xEF\xBF\xBDz");
    EXPECT_EQ(fromUtf8("\xC3(\xED\xA0\x80"), u"\uFFFD(\uFFFD\uFFFD\uFFFD");
}

TEST(Text, PutsSeparatedValuesInQuotesIfNecessary) {
    const struct {
        std::u16string_view value, withCommas, withTabs;
    } cases[] = {
        {u" a b", u" a b", u" a b"},
        {u"a,b", u"\"a,b\"", u"a,b"},
        {u"a\tb", u"a\tb", u"\"a\tb\""},
        {u"a\rb", u"\"a\rb\"", u"\"a\rb\""},
        {u"3/4\" bolt", u"\"3/4\"\" bolt\"", u"3/4\" bolt"},
        {u" \"a\"", u"\" \"\"a\"\"\"", u"\" \"\"a\"\"\""},
    };
    for (const auto& [value, withCommas, withTabs] : cases) {
        std::u16string commas, tabs;
        appendSeparated(commas, value, u',');
        appendSeparated(tabs, value, u'\t');
        EXPECT_EQ(commas, withCommas);
        EXPECT_EQ(tabs, withTabs);
    }
}
