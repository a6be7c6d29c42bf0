#pragma once

#include <cstdint>
#include <string_view>

namespace rowvane {

// A date, a time or both, in the form in which it is stored and passed to host programs. A date has no time
// part, a time has no date part, and a null value has neither.
struct DateTime {
    static constexpr std::int16_t noDate = -32767;  // 0x8001
    static constexpr std::uint8_t noTime = 255;

    std::uint32_t microsecond = 0;
    std::int16_t year = noDate;  // minus 1900
    std::uint8_t month = 0;      // from 0 (January)
    std::uint8_t day = 0;
    std::uint8_t hour = noTime;
    std::uint8_t minute = 0;
    std::uint8_t second = 0;
    std::uint8_t reserved = 0;

    bool hasDate() const { return year != noDate; }
    bool hasTime() const { return hour != noTime; }
    bool isNull() const { return !hasDate() && !hasTime(); }
    bool isMidnight() const { return hour == 0 && minute == 0 && second == 0 && microsecond == 0; }
};
static_assert(sizeof(DateTime) == 12);

// Returns the date and time in a form in which equal values have equal bytes. A date without a time becomes
// midnight.
inline DateTime momentOf(DateTime value) {
    if (!value.hasDate()) value.month = value.day = 0;
    if (!value.hasTime()) {
        value.hour = value.hasDate() ? 0 : DateTime::noTime;
        value.minute = value.second = 0;
        value.microsecond = 0;
    }
    value.reserved = 0;
    return value;
}

// Parameters are full years (1999) and months from 1 to 12. The years 1 to 32000 are valid.

// Returns 0 if the month is invalid.
int daysInMonth(int year, int month);
// Return null if there is no such date or time.
DateTime shrDateTimeMake(int year, int month, int day);
DateTime shrDateTimeMake(int year, int month, int day, int hour, int minute, int second, int microsecond = 0);
// Returns a time without a date.
DateTime makeTime(int hour, int minute, int second, int microsecond = 0);

// Keeps the time part. Returns null if the value has no date, or if the result is outside the valid years.
DateTime shrDateAddDays(const DateTime& value, std::int64_t days);
// Returns the next full second, or null if a time without a date would pass midnight.
DateTime secondAfter(DateTime);
// Returns the number of days from `b` to `a`, ignoring the times. Both must have a date.
int shrDateDaysAfter(const DateTime& a, const DateTime& b);
// Returns the number of seconds from the time of `b` to the time of `a`, ignoring dates and fractions.
int shrDateSecondsAfter(const DateTime& a, const DateTime& b);
// Returns 0 for Sunday to 6 for Saturday.
int shrDateDayOfWeek(const DateTime& value);

// Return the English names: "Sunday" to "Saturday" for 0 to 6, "January" to "December" for 1 to 12, and an
// empty string for other numbers. Display formats use the names of the regional settings instead.
std::u16string_view shrDayName(int dayOfWeek);
std::u16string_view monthName(int month);

}  // namespace rowvane
