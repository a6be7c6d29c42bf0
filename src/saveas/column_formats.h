#pragma once

#include <concepts>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>

#include "platform/values/saved_value.h"
#include "saveas/column_writer.h"

// What writers of saved rows share; one writer for each family of formats.
namespace rowvane {

std::unique_ptr<ColumnWriter> makeTextWriter(char16_t separator);
std::unique_ptr<ColumnWriter> makeClipboardWriter();  // without a file
std::unique_ptr<ColumnWriter> makeWorksheetWriter();
std::unique_ptr<ColumnWriter> makeSylkWriter();
std::unique_ptr<ColumnWriter> makeDifWriter();
std::unique_ptr<ColumnWriter> makeLotusWriter(int release);
std::unique_ptr<ColumnWriter> makeDBaseWriter(int release);
std::unique_ptr<ColumnWriter> makeSqlWriter();
std::unique_ptr<ColumnWriter> makeExcelWriter(int version);

// Days since the eve of 1900 as spreadsheets count them, with the 29 February 1900 that they believe in. A
// time is a fraction. None for dates that they don't know.
std::optional<double> spreadsheetDate(const DateTime&);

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
