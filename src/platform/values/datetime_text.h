#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/values/datetime.h"

namespace rowvane {

enum class DateTimeKind { DateTime = 1, Date = 2, Time = 3 };

// Reads what people type, "7/4/03 10:30 pm" or "July 4, 2003", with day, month and year in the order of the
// regional short date; four digits at the start are a year, followed by month and day. Years from 50 to 99
// belong to the last century. A missing time is midnight; a missing or impossible date gives null.
DateTime shrDateTimeParse(std::u16string_view text, DateTimeKind kind);
// Reads the forms that programs exchange, "20030704", "2003-07-04T10:30:00.5" and, where the first number can
// be no day, "65-03-04". Other texts with a short year have one meaning alone: a day that doesn't exist is
// none.
DateTime shrDateTimeParseAlt(std::u16string_view text, DateTimeKind kind);
// The first, and when it fails the second.
DateTime parseDateTime(std::u16string_view text, DateTimeKind kind);

// What stands behind the seconds.
enum class FractionDigits : std::uint8_t {
    Shortest,    // ".5", or nothing
    ThreeOrSix,  // ".500", or nothing: equal times are equal texts
    AlwaysSix,
};
// A date, a time or both in ISO form: 2003-07-04 10:30:00.5. All such texts are written here.
template <class Char>
void appendDateTime(std::basic_string<Char>& out, const DateTime&, Char decimalMark, FractionDigits);

// "2003-07-04 10:30:00:000000" or one half of it: sortable, and read by every settings of the region. Empty
// without the date or time asked for.
std::u16string shrDateTimeToText(const DateTime& value, DateTimeKind kind);

// "07/04/2003" from its parts, in the order in which shrDateTimeParse reads it.
std::u16string regionalDate(std::u16string_view year, std::u16string_view month, std::u16string_view day);

// A number with zeros before it up to a width.
void appendPadded(std::u16string& out, unsigned number, int width);

// Whether a sign may stand between the parts of a day or a time, whichever the region or a format has there.
bool isBetweenParts(char16_t);

// Whether the two digits before it are an hour: "12.5. 14:15" has no year.
bool beginsWithMinutes(std::u16string_view);

// The month whose long or short name a text begins with, in the language of the settings or in English and in
// any case: 1 to 12, or 0.
struct MonthName {
    int month = 0;
    std::size_t length = 0;  // of the name
    bool isShort = false;
};
MonthName monthAtStart(std::u16string_view text);
// The same for the names of days: how long the one is, or 0.
std::size_t dayNameAtStart(std::u16string_view text);

// The year that two digits stand for.
constexpr int fullYear(int twoDigits) {
    return twoDigits < 50 ? 2000 + twoDigits : 1900 + twoDigits;
}

// Whether a text has all digits of the year that was read from it.
bool writesYear(std::u16string_view text, const DateTime& read);
// Old databases write "no date" as the first day of 1900: that has no century for another day.
bool hasCentury(const DateTime& date);
// Whoever corrects a day and types two digits for its year means the century of the value before, where that
// year ends like it.
void keepCentury(DateTime& read, std::u16string_view text, const DateTime& before);

}  // namespace rowvane
