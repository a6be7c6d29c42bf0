#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/values/cell_value.h"

namespace rowvane {

// A value as saved files tell them apart: every number is a double, decimals too.
struct SavedValue {
    enum class Form : std::uint8_t { Null, Text, Number, Moment };
    explicit SavedValue(const CellValue&);

    // Of a number: with "." and all digits that it takes to read it back, never an exponent.
    std::string digits() const;
    void appendDigits(std::u16string& out, char16_t decimalMark) const;
    // The same in so many characters: decimals without room are rounded away, other digits never.
    std::string digits(std::size_t width) const;
    // Of a moment, in ISO form.
    std::string momentText() const;
    // For worksheets, whose numbers have 15 digits: a longer key becomes a text, for which there has to be room.
    void keepKey(std::u16string& room);

    Form form = Form::Null;
    std::u16string_view text;
    double number = 0;
    Decimal decimal;  // null for other numbers
    DateTime moment;
};

}  // namespace rowvane
