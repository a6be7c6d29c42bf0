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

// What part of a moment a column holds; none for other columns.
std::optional<DateTimeKind> dateKindOf(RVColumnType);

// The value of a retrieval argument; a text is lent from it.
CellValue cellValue(const RVArgumentValue::Value&);

// Values as texts, for columns and expressions alike. These append, so that a caller who writes many keeps
// its buffer.

// The plain form, for looking up and comparing: numbers in general form, dates as "2003-07-04". Null is
// empty.
void rvValueToText(std::u16string& out, const CellValue&, RVColumnType);

// With a display format, or for an empty one that of the type. Answers the colour that the format chose, 0
// for none.
std::uint32_t rvValueFormatText(std::u16string& out, const CellValue&, RVColumnType,
                                std::u16string_view format = {});
// What a format shows for null; nothing unless it has a section for it.
std::uint32_t rvNullFormatText(std::u16string& out, RVColumnType, std::u16string_view format);

// Formats have no place for fractions of a second: as far as there are any, they follow.
void appendMicroseconds(std::u16string& out, const DateTime&);

}  // namespace rowvane
