#include "platform/values/decimal.h"

#include <gtest/gtest.h>

#include <limits>

#include "platform/text/text.h"

using namespace rowvane;

namespace {

Decimal dec(std::u16string_view text) {
    return shrDecimalFromText(text);
}

std::string text(const Decimal& value) {
    return value.isNull() ? "null" : toUtf8(shrDecimalToText(value));
}

constexpr std::u16string_view most = u"5192296858534827628530496329220095";  // 2^112 - 1

}  // namespace

TEST(Decimal, CalculatesExactlyAndRoundsWhatDoesNotFit) {
    struct Case {
        std::u16string_view a;
        char operation;
        std::u16string_view b;
        const char* result;
    } cases[] = {
        {u"0.1", '+', u"0.2", "0.3"},
        {u"1.5", '+', u"-1.50", "0"},
        {u"-3", '+', u"1.25", "-1.75"},
        {most, '+', u"1", "null"},
        {most, '+', u"0.4", "5192296858534827628530496329220095"},
        {most, '-', u"1", "5192296858534827628530496329220094"},
        {u"2", '-', u"5.5", "-3.5"},
        {u"-0.25", '*', u"4", "-1"},
        {u"0.0000000000000005", '*', u"0.0000000000000003", "0"},
        {u"0.000000000000005", '*', u"0.000000000000001", "0.000000000000000000000000000005"},
        {u"0.0000000000000005", '*', u"0.000000000000001", "0.000000000000000000000000000001"},
        {u"123456789012345678.9", '*', u"98765432109876.54321", "12193263113702179522374638011112.64"},
        {most, '*', u"2", "null"},
        {u"10", '/', u"4", "2.5"},
        {u"-1", '/', u"3", "-0.333333333333333333333333333333"},
        {u"2", '/', u"3", "0.666666666666666666666666666667"},
        {u"20000", '/', u"3", "6666.66666666666666666666666666667"},
        {u"1", '/', u"0.00", "null"},
        {most, '/', u"0.1", "null"},
        {u"6", '/', u"0.002", "3000"},
        {u"-7.5", '%', u"2", "-1.5"},
        {u"7", '%', u"0.4", "0.2"},
        {u"0.000000000000000000000000000001", '%', most, "0.000000000000000000000000000001"},
        {most, '%', u"0.000000000000000000000000000007", "0.000000000000000000000000000001"},
        {u"7", '%', u"0", "null"},
        {u"x", '+', u"1", "null"},
    };
    for (const Case& c : cases) {
        Decimal a = dec(c.a), b = dec(c.b);
        Decimal result = c.operation == '+'   ? a + b
                         : c.operation == '-' ? a - b
                         : c.operation == '*' ? a * b
                         : c.operation == '/' ? a / b
                                              : a % b;
        EXPECT_EQ(text(result), c.result) << toUtf8(c.a) << c.operation << toUtf8(c.b);
    }
}

TEST(Decimal, ReadsTextsStrictly) {
    struct Case {
        std::u16string_view text;
        const char* result;
    } cases[] = {
        {u" -12.340 ", "-12.34"},
        {u"+.5", "0.5"},
        {u"7.", "7"},
        {u"1.5e-3", "0.0015"},
        {u"12E2", "1200"},
        {u"-0.00", "0"},
        {u"", "null"},
        {u".", "null"},
        {u"1,5", "null"},
        {u"1.2.3", "null"},
        {u"12x", "null"},
        {u"1e", "null"},
        {u"1e99999999999", "null"},
        {u"1e-99999999999", "0"},
        {u"5192296858534827628530496329220096", "null"},
        {u"0.0000000000000000000000000000005", "0.000000000000000000000000000001"},
        {u"1.00000000000000000000000000000000000000000000000000001", "1"},
    };
    for (const Case& c : cases) EXPECT_EQ(text(dec(c.text)), c.result) << toUtf8(c.text);

    EXPECT_EQ(text(shrDecimalParseText(u"-2.345d", 2)), "-2.35");
    EXPECT_EQ(text(shrDecimalParseText(u"0.4449999", 1)), "0.4");
    EXPECT_EQ(text(shrDecimalParseText(u"1.5dd", 2)), "null");
}

TEST(Decimal, ComparesByValue) {
    const std::u16string_view order[] = {u"null", u"-1000000000000000000000000000000000", u"-1.5", u"-1.49",
                                         u"0",    u"0.000000000000000000000000000001",    u"1.5",  most};
    for (std::size_t i = 0; i < std::size(order); ++i) {
        for (std::size_t j = 0; j < std::size(order); ++j) {
            EXPECT_EQ(compare(dec(order[i]), dec(order[j])), i < j ? -1 : i > j) << i << " " << j;
        }
    }
    EXPECT_TRUE(dec(u"1.5") == dec(u"1.50"));
}

TEST(Decimal, ConvertsToOtherNumbersAndBack) {
    EXPECT_EQ(text(shrDecimalFromDouble(0.1)), "0.1");
    EXPECT_EQ(text(shrDecimalFromDouble(-1e22)), "-10000000000000000000000");
    EXPECT_EQ(text(shrDecimalFromReal(0.1f)), "0.1");
    EXPECT_EQ(text(shrDecimalFromDouble(1e40)), "null");
    EXPECT_EQ(text(shrDecimalFromDouble(std::numeric_limits<double>::quiet_NaN())), "null");
    EXPECT_EQ(text(shrDecimalFromLong(std::numeric_limits<std::int64_t>::min())), "-9223372036854775808");
    for (double value : {0.0, -2.675, 1e-7, 123456789.125, 0.1 + 0.2}) {
        EXPECT_EQ(toDouble(shrDecimalFromDouble(value)), value);
    }
    EXPECT_EQ(toDouble(Decimal()), std::numeric_limits<double>::max());
}

TEST(Decimal, KeepsItsStoredFormat) {
    Decimal value = shrDecimalSetScale(dec(u"-2.5"), 2);
    EXPECT_EQ(value.magnitude[0], 250);
    EXPECT_EQ(value.flags, 1);
    EXPECT_EQ(value.decimals, 2);
    EXPECT_EQ(text(shrDecimalSetScale(value, 0)), "-3");
    // Zeros that don't fit are omitted.
    EXPECT_EQ(text(shrDecimalSetScale(dec(most), 5)), toUtf8(most));
}
