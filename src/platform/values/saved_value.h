#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/values/cell_value.h"

namespace rowvane {

// A value as files store it. All numbers are doubles, but decimals also keep their exact digits.
struct SavedValue {
    enum class Form : std::uint8_t { Null, Text, Number, Moment };
    explicit SavedValue(const CellValue&);

    // Returns all digits of a number that are needed to read it back, with "." and without an exponent.
    std::string digits() const;
    void appendDigits(std::u16string& out, char16_t decimalMark) const;
    // Returns the digits in at most `width` characters, if rounding decimals is sufficient. Never removes
    // other digits.
    std::string digits(std::size_t width) const;
    // Returns a date, a time or both in ISO form.
    std::string momentText() const;
    // Converts a whole decimal of more than 15 digits, such as a key, to a string, because worksheets store
    // only 15 digits. `room` holds this string.
    void keepKey(std::u16string& room);

    Form form = Form::Null;
    std::u16string_view text;
    double number = 0;
    Decimal decimal;  // null for other number types
    DateTime moment;
};

}  // namespace rowvane
