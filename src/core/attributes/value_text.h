#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "core/rows/table_source.h"
#include "core/types.h"
#include "platform/values/cell_value.h"
#include "platform/values/datetime_text.h"

namespace rowvane {

// Returns which parts of a date and time a column contains, or nothing for other columns.
std::optional<DateTimeKind> dateKindOf(RVColumnType);

// Returns the value of a retrieval argument. Strings refer to the original.
CellValue cellValue(const RVArgumentValue::Value&);

// The following functions convert values of columns and expressions to text. They append to `out`, so that
// callers can reuse its memory.

// Appends the value in a form that doesn't depend on display formats, for lookups and comparisons: numbers in
// general format, dates as "2003-07-04". Null results in an empty string.
void rvValueToText(std::u16string& out, const CellValue&, RVColumnType);

// Appends the value in a display format, or in the default format of its type. Returns the color that the
// format specifies, or 0.
std::uint32_t rvValueFormatText(std::u16string& out, const CellValue&, RVColumnType,
                                std::u16string_view format = {});
// Appends what a format displays for null. Formats without a section for null display nothing.
std::uint32_t rvNullFormatText(std::u16string& out, RVColumnType, std::u16string_view format);

// Appends the fraction of a second, if there is one. Display formats can't contain it.
void appendMicroseconds(std::u16string& out, const DateTime&);

}  // namespace rowvane
