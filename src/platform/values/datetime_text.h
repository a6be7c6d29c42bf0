#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/values/datetime.h"

namespace rowvane {

enum class DateTimeKind { DateTime = 1, Date = 2, Time = 3 };

// Reads a date and time as users type it: "7/4/03 10:30 pm" or "July 4, 2003". Day, month and year have the
// order of the regional short date, but if the text begins with four digits, they are the year, and month and
// day follow. Before the name of a month, a short number is the day if possible: "24 dec 26". The years 50 to
// 99 are in the 20th century. A missing time is midnight. Returns null if the date is missing or invalid.
DateTime shrDateTimeParse(std::u16string_view text, DateTimeKind kind);
// Reads the forms that programs exchange: "20030704" and "2003-07-04T10:30:00.5". Also reads "65-03-04",
// because 65 can't be a day. Returns null for all other dates with a two-digit year, such as "12-13-03": only
// shrDateTimeParse reads these.
DateTime shrDateTimeParseAlt(std::u16string_view text, DateTimeKind kind);
// Tries shrDateTimeParse first, then shrDateTimeParseAlt.
DateTime parseDateTime(std::u16string_view text, DateTimeKind kind);

// The form of the fraction after the seconds.
enum class FractionDigits : std::uint8_t {
    Shortest,    // ".5", or nothing if the fraction is 0
    ThreeOrSix,  // ".500", ".500001", or nothing: equal times give equal strings
    AlwaysSix,
};
// Appends a date, a time or both in ISO form: 2003-07-04 10:30:00.5. All strings in this form are written
// here.
template <class Char>
void appendDateTime(std::basic_string<Char>& out, const DateTime&, Char decimalMark, FractionDigits);

// Returns "2003-07-04 10:30:00:000000", or only its date or time. The result can be sorted as text, and can
// be read with all regional settings. Returns an empty string if the value lacks the requested part.
std::u16string shrDateTimeToText(const DateTime& value, DateTimeKind kind);

// Joins the parts of a date, "07/04/2003", in the order in which shrDateTimeParse reads them.
std::u16string regionalDate(std::u16string_view year, std::u16string_view month, std::u16string_view day);

// Appends a number with leading zeros up to a width.
void appendPadded(std::u16string& out, unsigned number, int width);

// Returns true for characters that can separate the parts of a date or time, regardless of the region and of
// formats.
bool isBetweenParts(char16_t);

// Returns true if the two digits before `text` are an hour, because minutes follow: "12.5. 14:15" has no
// year.
bool beginsWithMinutes(std::u16string_view);

// Returns true if a text such as "24.12.26" begins with the day or month, like the dates of the region, and
// not with a short year. This is only needed if the format begins with the year. Returns false if a hyphen or
// a space follows the two digits, or if there is no such day or month.
bool beginsWithDayOrMonth(std::u16string_view);

// A month at the start of a text, with its long or short name in the language of the settings or in English,
// in any case. `month` is 1 to 12, or 0 if there is no name.
struct MonthName {
    int month = 0;
    std::size_t length = 0;  // of the name
    bool isShort = false;
};
MonthName monthAtStart(std::u16string_view text);
// Returns the length of the name of a day at the start of a text, or 0. Accepts the same languages and forms
// as monthAtStart.
std::size_t dayNameAtStart(std::u16string_view text);

// Returns the full year for a two-digit year.
constexpr int fullYear(int twoDigits) {
    return twoDigits < 50 ? 2000 + twoDigits : 1900 + twoDigits;
}

// Returns true if `text` contains all digits of the year that was read from it.
bool writesYear(std::u16string_view text, const DateTime& read);
// Returns false for 1 January 1900, which old databases store instead of "no date". The century of other
// dates isn't derived from this value.
bool hasCentury(const DateTime& date);
// If the user corrects a date and types only two digits of the year, moves the result to the century of the
// previous value, provided that its year has the same last two digits.
void keepCentury(DateTime& read, std::u16string_view text, const DateTime& before);

}  // namespace rowvane
