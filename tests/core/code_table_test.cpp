#include "core/attributes/code_table.h"

#include <gtest/gtest.h>

#include "platform/settings.h"
#include "platform/text/text.h"

using namespace rowvane;

TEST(CodeTable, MapsValuesToDisplayedTexts) {
    RVCodeTable codes(u"/Open\to/Closed\tc/either//or/", RVColumnType::Char);
    ASSERT_EQ(codes.entries().size(), 3u);
    EXPECT_EQ(codes.findData(u"o")->display, u"Open");
    EXPECT_EQ(codes.findDisplay(u"Closed")->data, u"c");
    EXPECT_EQ(codes.findData(u"either/or")->display, u"either/or");
    EXPECT_EQ(codes.findData(u"Open"), nullptr);
}

TEST(CodeTable, FindsValuesInEveryNotation) {
    using enum RVColumnType;
    struct Case {
        RVColumnType type;
        std::u16string_view code;
        CellValue value, other;
    };
    const Case cases[] = {
        {Decimal, u"1.50", shrDecimalFromText(u"1.5"), shrDecimalFromText(u"1.51")},
        {Decimal, u"1.085", shrDecimalFromText(u"1.085"), shrDecimalFromText(u"1085")},
        {Number, u"0.19", 0.19, 19.0},
        {Real, u"0.1", 0.1f, 1.0f},
        {Long, u"01", std::int32_t{1}, std::int32_t{2}},
        {Date, u"2026-01-03", shrDateTimeMake(2026, 1, 3), shrDateTimeMake(2026, 3, 1)},
        {Time, u"12:00", makeTime(12, 0, 0), makeTime(0, 0, 0)},
        {DateTime, u"2026-01-03", shrDateTimeMake(2026, 1, 3, 0, 0, 0), shrDateTimeMake(2026, 1, 3, 1, 0, 0)},
        {DateTime, u"2026-01-03 10:30:00", shrDateTimeMake(2026, 1, 3, 10, 30, 0),
         shrDateTimeMake(2026, 1, 3, 0, 0, 0)},
        {Char, u"a", std::u16string_view(u"a"), std::u16string_view(u"A")},
        {Long, u"null!", CellValue(), std::int32_t{0}},
    };
    for (const bool hasComma : {false, true}) {
        if (hasComma) settings().set(u"intl", u"sDecimal", u",");
        if (hasComma) settings().set(u"intl", u"sThousand", u".");
        for (const Case& one : cases) {
            const RVCodeTable codes(
                u"Shown\t" + std::u16string(one.code) + u"/Again\t" + std::u16string(one.code), one.type, 3);
            ASSERT_TRUE(codes.findValue(one.value)) << toUtf8(one.code);
            EXPECT_EQ(codes.findValue(one.value)->display, u"Shown");
            EXPECT_FALSE(codes.findValue(one.other)) << toUtf8(one.code);
        }
    }
    settings().reset();
}
