#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "core/types.h"
#include "platform/values/cell_value.h"
#include "platform/values/datetime_text.h"

namespace rowvane {

class RVInstance;

// What part of a moment a column holds; none for other columns.
std::optional<DateTimeKind> dateKindOf(RVColumnType);

// Values as texts. These append, so that a caller who writes many keeps its buffer.

// The plain form, for looking up and comparing: numbers in general form, dates as "2003-07-04". Null is
// empty.
void rvValueToText(std::u16string& out, const CellValue&, RVColumnType);

// With a display format, or for an empty one that of the type. Answers the colour that the format chose, 0
// for none.
std::uint32_t rvValueFormatText(std::u16string& out, const CellValue&, RVColumnType,
                                std::u16string_view format = {});
// What a format shows for null; nothing unless it has a section for it.
std::uint32_t rvNullFormatText(std::u16string& out, RVColumnType, std::u16string_view format);

// The same for people who look at the control: while the user types through a mask, dates have the form that
// masks read, whatever their column.
void textBesideEditor(std::u16string& out, const RVInstance&, const CellValue&, RVColumnType,
                      std::u16string_view format = {});
// A value as the editor of a column shows it: by the column's edit format.
std::u16string editedText(RVInstance&, const CellValue&, int column);
// The same for an item of the primary buffer (row from 0), and for the current cell; empty without such an
// item.
std::u16string rvItemGetDisplayText(RVInstance&, int row, int column);
std::u16string rvCurrentItemGetText(RVInstance&);

}  // namespace rowvane
