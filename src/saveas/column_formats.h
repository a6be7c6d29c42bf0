#pragma once

#include <concepts>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

#include "platform/values/saved_value.h"
#include "saveas/column_writer.h"

// The writers of all formats, and functions that several of them use.
namespace rowvane {

std::unique_ptr<ColumnWriter> makeTextWriter(char16_t separator);
std::unique_ptr<ColumnWriter> makeClipboardWriter();  // doesn't create a file
std::unique_ptr<ColumnWriter> makeWorksheetWriter();
std::unique_ptr<ColumnWriter> makeSylkWriter();
std::unique_ptr<ColumnWriter> makeDifWriter();
std::unique_ptr<ColumnWriter> makeLotusWriter(int release);
std::unique_ptr<ColumnWriter> makeDBaseWriter(int release);
std::unique_ptr<ColumnWriter> makeSqlWriter();
std::unique_ptr<ColumnWriter> makeExcelWriter(int version);

// Returns the number of a date in spreadsheets, where 1 is January 1, 1900. Like spreadsheets, it counts a
// February 29, 1900, which didn't exist. The time is the fractional part. Returns nothing for dates before
// 1900 or after 9999.
std::optional<double> spreadsheetDate(const DateTime&);

// Returns the width at which a column is readable, in characters.
int spreadsheetWidth(const ColumnWriter::Column&);

// Appends the bytes of a number, beginning with the lowest one.
template <std::integral Value>
void appendLittleEndian(std::string& out, Value value) {
    auto bits = static_cast<std::make_unsigned_t<Value>>(value);
    for (std::size_t i = 0; i < sizeof value; ++i) out += static_cast<char>(bits >> (8 * i) & 0xFF);
}
void appendLittleEndian(std::string& out, double value);

}  // namespace rowvane
