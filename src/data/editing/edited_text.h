#pragma once

#include <string>
#include <string_view>

#include "core/types.h"
#include "platform/values/cell_value.h"

namespace rowvane {

class RVInstance;

// The values of a control as people who type in it see them.

// A value as rvValueFormatText() has it; but while the user types through a mask, dates have the form that
// masks read, whatever their column.
void textBesideEditor(std::u16string& out, const RVInstance&, const CellValue&, RVColumnType,
                      std::u16string_view format = {});
// A value as the editor of a column shows it on a row (from 0): by the column's edit format.
std::u16string editedText(RVInstance&, const CellValue&, int row, int column);
// The same for an item of the primary buffer, and for the current cell; empty without such an item.
std::u16string rvItemGetDisplayText(RVInstance&, int row, int column);
std::u16string rvCurrentItemGetText(RVInstance&);

}  // namespace rowvane
