#pragma once

#include <cmath>
#include <concepts>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>

#include "platform/column_writer.h"

// What writers of saved rows share; one writer for each family of formats.
namespace rowvane {

std::unique_ptr<ColumnWriter> makeTextWriter(ColumnFormat);
std::unique_ptr<ColumnWriter> makeWorksheetWriter();
std::unique_ptr<ColumnWriter> makeSylkWriter();
std::unique_ptr<ColumnWriter> makeDifWriter();
std::unique_ptr<ColumnWriter> makeLotusWriter(ColumnFormat);
std::unique_ptr<ColumnWriter> makeDBaseWriter(ColumnFormat);
std::unique_ptr<ColumnWriter> makeSqlWriter();
std::unique_ptr<ColumnWriter> makeExcelWriter(ColumnFormat);

// A value as the formats tell them apart: every number is a double, decimals too.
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

// Days since the eve of 1900 as spreadsheets count them, with the 29 February 1900 that they believe in. A
// time is a fraction. Below 0 for dates that they don't know.
double spreadsheetDate(const RVDateTime&);

// In which a column can be read, in characters.
int spreadsheetWidth(const ColumnWriter::Column&);

// Appends a value byte by byte, the lowest first.
template <std::integral Value>
void appendLittleEndian(std::string& out, Value value) {
    auto bits = static_cast<std::make_unsigned_t<Value>>(value);
    for (std::size_t i = 0; i < sizeof value; ++i) out += static_cast<char>(bits >> (8 * i) & 0xFF);
}
void appendLittleEndian(std::string& out, double value);

}  // namespace rowvane
