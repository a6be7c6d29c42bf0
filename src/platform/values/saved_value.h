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

    Form form = Form::Null;
    std::u16string_view text;
    double number = 0;
    RVDecimal decimal;  // null for other numbers
    RVDateTime moment;
};

// A date, a time or both in ISO form; behind the seconds, the decimal mark and what there is of a fraction.
void appendMoment(std::u16string& out, const RVDateTime&, char16_t decimalMark);

}  // namespace rowvane
