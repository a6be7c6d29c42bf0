#pragma once

#include <string>
#include <string_view>

#include "core/types.h"
#include "platform/values/cell_value.h"

namespace rowvane {

class RVInstance;

// Functions that return values as the user sees them while typing.

// Appends a value as rvValueFormatText() does. But while the user types through a mask, all dates have the
// form that masks read.
void textBesideEditor(std::u16string& out, const RVInstance&, const CellValue&, RVColumnType,
                      std::u16string_view format = {});
// Returns a value as the editor of a column displays it in a row (from 0), in the edit format of the column.
std::u16string editedText(RVInstance&, const CellValue&, int row, int column);
// Return the editor text of an item in the primary buffer, and of the current cell. The text is empty if
// there is no such item.
std::u16string rvItemGetDisplayText(RVInstance&, int row, int column);
std::u16string rvCurrentItemGetText(RVInstance&);

}  // namespace rowvane
