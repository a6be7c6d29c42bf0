#include "platform/values/datetime.h"

#include <gtest/gtest.h>

#include <tuple>

using namespace rowvane;

namespace {

std::tuple<int, int, int> ymd(const DateTime& value) {
    return {value.hasDate() ? value.year + 1900 : 0, value.month + 1, value.day};
}

}  // namespace

TEST(DateTime, RefusesInvalidDatesAndTimes) {
    EXPECT_EQ(ymd(shrDateTimeMake(2000, 2, 29)), std::tuple(2000, 2, 29));
    EXPECT_FALSE(shrDateTimeMake(2000, 2, 29).hasTime());
    for (auto [year, month, day] : {std::tuple(1900, 2, 29), std::tuple(2001, 4, 31), std::tuple(2001, 13, 1),
                                    std::tuple(2001, 1, 0), std::tuple(0, 1, 1), std::tuple(40000, 1, 1)}) {
        EXPECT_TRUE(shrDateTimeMake(year, month, day).isNull()) << year << "-" << month << "-" << day;
    }
    EXPECT_TRUE(shrDateTimeMake(2001, 1, 1, 24, 0, 0).isNull());
    EXPECT_EQ(shrDateTimeMake(2001, 1, 1, 23, 59, 59, 999999).microsecond, 999999u);
}

TEST(DateTime, CountsDaysOverLeapYearsAndCenturies) {
    struct Case {
        std::tuple<int, int, int> date;
        std::int64_t days;
        std::tuple<int, int, int> result;
    } cases[] = {
        {{1999, 12, 31}, 1, {2000, 1, 1}},   {{2000, 3, 1}, -1, {2000, 2, 29}},
        {{2000, 1, 1}, 36525, {2100, 1, 1}}, {{2050, 1, 1}, 36524, {2150, 1, 1}},
        {{1, 1, 1}, 730119, {2000, 1, 1}},   {{31999, 12, 31}, 366, {32000, 12, 31}},
    };
    for (const Case& c : cases) {
        DateTime from = shrDateTimeMake(std::get<0>(c.date), std::get<1>(c.date), std::get<2>(c.date));
        DateTime to = shrDateAddDays(from, c.days);
        EXPECT_EQ(ymd(to), c.result);
        EXPECT_FALSE(to.hasTime());
        EXPECT_EQ(shrDateDaysAfter(to, from), c.days);
    }
    DateTime date = shrDateTimeMake(2000, 1, 1, 8, 30, 0);
    EXPECT_EQ(shrDateAddDays(date, -1).hour, 8);
    EXPECT_TRUE(shrDateAddDays(date, -800000).isNull());
    EXPECT_TRUE(shrDateAddDays(date, std::int64_t(1) << 40).isNull());
    EXPECT_TRUE(shrDateAddDays(DateTime{.hour = 3}, 1).isNull());
}

TEST(DateTime, ReturnsDaysOfTheWeek) {
    EXPECT_EQ(shrDateDayOfWeek(shrDateTimeMake(1899, 1, 1)), 0);
    EXPECT_EQ(shrDateDayOfWeek(shrDateTimeMake(2024, 2, 29)), 4);
    EXPECT_EQ(shrDayName(4), u"Thursday");
    EXPECT_EQ(shrDayName(7), u"");
    EXPECT_EQ(shrDateSecondsAfter(DateTime{.hour = 0, .second = 5}, DateTime{.hour = 1}), -3595);
}
