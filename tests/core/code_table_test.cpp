#include "core/code_table.h"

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
