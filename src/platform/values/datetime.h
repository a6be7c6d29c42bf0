#pragma once

#include <cstdint>
#include <string_view>

namespace rowvane {

// A date, a time or both, in the form in which it is stored and handed to hosts. A date value lacks the time
// part, a time value the date part, a null value both.
struct DateTime {
    static constexpr std::int16_t noDate = -32767;  // 0x8001
    static constexpr std::uint8_t noTime = 255;

    std::uint32_t microsecond = 0;
    std::int16_t year = noDate;  // less 1900
    std::uint8_t month = 0;      // January is 0
    std::uint8_t day = 0;
    std::uint8_t hour = noTime;
    std::uint8_t minute = 0;
    std::uint8_t second = 0;
    std::uint8_t reserved = 0;

    bool hasDate() const { return year != noDate; }
    bool hasTime() const { return hour != noTime; }
    bool isNull() const { return !hasDate() && !hasTime(); }
};
static_assert(sizeof(DateTime) == 12);

// The moment for which a value stands: a day is its midnight. Equal ones have equal bytes.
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

// Years and months are written as people do here (1999, 12). Dates lie in the years 1 to 32000.

// 0 for an impossible month.
int daysInMonth(int year, int month);
// Null when there is no such day or time.
DateTime shrDateTimeMake(int year, int month, int day);
DateTime shrDateTimeMake(int year, int month, int day, int hour, int minute, int second, int microsecond = 0);
// A time without a date.
DateTime makeTime(int hour, int minute, int second, int microsecond = 0);

// The time part stays, also an absent one. Null without a date or outside the years.
DateTime shrDateAddDays(const DateTime& value, std::int64_t days);
// Null behind the last second of a time without a date.
DateTime secondAfter(DateTime);
// How much later the first is, without regard to the times. Both need a date.
int shrDateDaysAfter(const DateTime& a, const DateTime& b);
// How much later the first is on its day, without regard to dates and fractions.
int shrDateSecondsAfter(const DateTime& a, const DateTime& b);
// 0 is Sunday.
int shrDateDayOfWeek(const DateTime& value);

// "Sunday" to "Saturday" for 0 to 6, "January" to "December" for 1 to 12, empty for other numbers. Formats
// have those of the settings.
std::u16string_view shrDayName(int dayOfWeek);
std::u16string_view monthName(int month);

}  // namespace rowvane
