#include "core/attributes/code_table.h"

#include <gtest/gtest.h>

using namespace rowvane;

TEST(CodeTable, ListsWhatValuesStandFor) {
    RVCodeTable codes(u"/Open\to/Closed\tc/either//or/", RVColumnType::Char);
    ASSERT_EQ(codes.entries().size(), 3u);
    EXPECT_EQ(codes.findData(u"o")->display, u"Open");
    EXPECT_EQ(codes.findDisplay(u"Closed")->data, u"c");
    EXPECT_EQ(codes.findData(u"either/or")->display, u"either/or");
    EXPECT_EQ(codes.findData(u"Open"), nullptr);
}

TEST(CodeTable, FindsADayWithAndWithoutMidnight) {
    RVCodeTable codes(u"Start\t2003-07-04", RVColumnType::DateTime);
    ASSERT_EQ(codes.entries().size(), 2u);
    EXPECT_EQ(codes.entries()[1].display, u"Start");
    EXPECT_EQ(codes.entries()[1].data, u"7/4/03");
}

TEST(CodeTable, FollowsWhatTheUserTypes) {
    RVCodeTable codes(u"Maine\t1/Ohio\t2/maryland\t3/Utah\t4", RVColumnType::Char);
    EXPECT_EQ(codes.findPrefix(u"MAR"), 2);
    EXPECT_EQ(codes.findPrefix(u"m", 1), 2);
    EXPECT_EQ(codes.findPrefix(u"mars"), -1);

    struct {
        std::u16string_view text;
        int selected, found;
    } cases[] = {
        {u"M", -1, 0}, {u"m", 0, 2}, {u"m", 2, 0}, {u"u", 3, -1}, {u"ma", 0, 2}, {u"ma", 2, -1},
    };
    for (auto& one : cases)
        EXPECT_EQ(codes.findNextPrefix(one.text, one.selected), one.found) << one.selected;
}
