#include "platform/values/datetime.h"

#include <chrono>

namespace rowvane {

using namespace std::chrono;

namespace {

constexpr int lastYear = 32000;

// Returns the number of the day. If a stored value has an invalid day such as 31 February, continues into the
// next month.
sys_days dayOf(const DateTime& value) {
    year_month_day first(year(value.year + 1900), month(value.month % 12u + 1), day(1));
    return sys_days(first) + days(value.day - 1);
}

}  // namespace

int daysInMonth(int year, int month) {
    if (month < 1 || month > 12) return 0;
    constexpr int lengths[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    bool leap = year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
    return lengths[month - 1] + (month == 2 && leap);
}

DateTime shrDateTimeMake(int year, int month, int day) {
    if (year < 1 || year > lastYear || day < 1 || day > daysInMonth(year, month)) return {};
    DateTime result;
    result.year = static_cast<std::int16_t>(year - 1900);
    result.month = static_cast<std::uint8_t>(month - 1);
    result.day = static_cast<std::uint8_t>(day);
    return result;
}

DateTime makeTime(int hour, int minute, int second, int microsecond) {
    bool possible = hour >= 0 && hour < 24 && minute >= 0 && minute < 60 && second >= 0 && second < 60 &&
                    microsecond >= 0 && microsecond < 1'000'000;
    DateTime result;
    if (!possible) return result;
    result.hour = static_cast<std::uint8_t>(hour);
    result.minute = static_cast<std::uint8_t>(minute);
    result.second = static_cast<std::uint8_t>(second);
    result.microsecond = static_cast<std::uint32_t>(microsecond);
    return result;
}

DateTime shrDateTimeMake(int year, int month, int day, int hour, int minute, int second, int microsecond) {
    DateTime date = shrDateTimeMake(year, month, day);
    DateTime result = makeTime(hour, minute, second, microsecond);
    if (date.isNull() || result.isNull()) return {};
    result.year = date.year;
    result.month = date.month;
    result.day = date.day;
    return result;
}

DateTime shrDateAddDays(const DateTime& value, std::int64_t count) {
    constexpr std::int64_t most = 366 * lastYear;
    if (!value.hasDate() || count < -most || count > most) return {};
    sys_days moved = dayOf(value) + days(count);
    constexpr sys_days first = year(1) / January / 1, last = year(lastYear) / December / 31;
    if (moved < first || moved > last) return {};
    year_month_day date(moved);
    DateTime result = value;
    result.year = static_cast<std::int16_t>(static_cast<int>(date.year()) - 1900);
    result.month = static_cast<std::uint8_t>(static_cast<unsigned>(date.month()) - 1);
    result.day = static_cast<std::uint8_t>(static_cast<unsigned>(date.day()));
    return result;
}

DateTime secondAfter(DateTime value) {
    value.microsecond = 0;
    if (++value.second < 60) return value;
    value.second = 0;
    if (++value.minute < 60) return value;
    value.minute = 0;
    if (++value.hour < 24) return value;
    value.hour = 0;
    return shrDateAddDays(value, 1);
}

int shrDateDaysAfter(const DateTime& a, const DateTime& b) {
    return (dayOf(a) - dayOf(b)).count();
}

int shrDateSecondsAfter(const DateTime& a, const DateTime& b) {
    return (a.hour - b.hour) * 3600 + (a.minute - b.minute) * 60 + a.second - b.second;
}

int shrDateDayOfWeek(const DateTime& value) {
    return static_cast<int>(weekday(dayOf(value)).c_encoding());
}

std::u16string_view shrDayName(int dayOfWeek) {
    constexpr std::u16string_view names[] = {u"Sunday",   u"Monday", u"Tuesday", u"Wednesday",
                                             u"Thursday", u"Friday", u"Saturday"};
    return dayOfWeek >= 0 && dayOfWeek < 7 ? names[dayOfWeek] : std::u16string_view();
}

std::u16string_view monthName(int month) {
    constexpr std::u16string_view names[] = {u"January",   u"February", u"March",    u"April",
                                             u"May",       u"June",     u"July",     u"August",
                                             u"September", u"October",  u"November", u"December"};
    return month >= 1 && month <= 12 ? names[month - 1] : std::u16string_view();
}

}  // namespace rowvane
