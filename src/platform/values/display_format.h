#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/values/datetime_text.h"
#include "platform/values/decimal.h"

namespace rowvane {

// Display formats are compiled once and then applied to many values without allocating: the text is appended
// to a buffer that the caller keeps. A compiled format is a text of 16-bit codes without a zero, so it can be
// kept and copied like one.
//
// Numbers: "positive;negative;zero;null", made of # 0 , . % E+ E-; "-" between digits makes a mask ("##-##").
// Dates:   "value;null", made of d m y h s f runs and am/pm or a/p; m after h means minutes.
// Texts:   "value;null", made of @ X any, A letter or digit, ! upper case, ^ lower case, # 0 digit.
// All:     \x and 'text' stand for themselves, as does what has no meaning; [general] [currency] [shortdate]
//          [date] [longdate] [time] insert the regional forms, any other [name] is a colour or its number.

// None when the format is empty or malformed.
std::optional<std::u16string> shrFormatCompileNumber(std::u16string_view format);
std::optional<std::u16string> shrFormatCompileDateTime(std::u16string_view format);
std::optional<std::u16string> shrFormatCompileString(std::u16string_view format);

// The format that [currency] stands for.
std::u16string currencyFormat(bool negative);

// The one that [shortdate] stands for, with all digits of its year.
std::u16string wholeShortDate();

// These append the formatted value and answer the colour of the section used, 0x00bbggrr, or 0 when it names
// none; black is 0x01000000, which draws the same. Null is the largest double or float, a null date or
// decimal, a text without data. Without a section for it, a null number gives no text; a null date and a null
// text fill their places with zeros and blanks. A text that has the literals already stands as it is.
std::uint32_t shrFormatDouble(std::u16string& out, std::u16string_view compiled, double value);
std::uint32_t shrFormatReal(std::u16string& out, std::u16string_view compiled, float value);
std::uint32_t shrFormatDecimal(std::u16string& out, std::u16string_view compiled, const Decimal& value);
std::uint32_t shrFormatDateTime(std::u16string& out, std::u16string_view compiled, const DateTime& value);
std::uint32_t shrFormatString(std::u16string& out, std::u16string_view compiled, std::u16string_view value);

// These read a text back that a format wrote or that follows it, as edit masks need it. None when it doesn't
// fit; digits and characters beyond the places of the format don't.

// The number as plain text, "-12.5", or empty for null.
std::optional<std::u16string> readByNumberFormat(std::u16string_view compiled, std::u16string_view text);
// Parts that the format lacks are those of 1 January 1900, 0:00. Between them any sign may stand, the time at
// the end may be left out, and one that the format lacks may follow.
std::optional<DateTime> readByDateTimeFormat(std::u16string_view compiled, std::u16string_view text,
                                             DateTimeKind kind);
// The same for a field that showed a value, where people may also type as everywhere. The year, the day with
// its month, and the time change only where they read otherwise than they did: so nothing is lost that the
// format doesn't show.
std::optional<DateTime> readTypedDateTime(std::u16string_view compiled, std::u16string_view text,
                                          DateTimeKind kind, const DateTime& before);
// Without the literals of the format and without blanks at the end.
std::optional<std::u16string> readByStringFormat(std::u16string_view compiled, std::u16string_view text);
// The same for a field that showed a text: one that has the literals itself, in their places, keeps them.
std::optional<std::u16string> readTypedString(std::u16string_view compiled, std::u16string_view text,
                                              std::u16string_view before);

}  // namespace rowvane
