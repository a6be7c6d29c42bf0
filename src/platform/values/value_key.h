#pragma once

#include <string>

#include "platform/values/cell_value.h"

namespace rowvane {

// Returns a string that is identical for equal values only. Numbers, dates and times are compared as in
// core/compare.h, strings with their trailing spaces.
std::u16string valueKey(const CellValue&);
// Appends the key of a value to a longer key.
void appendValueKey(std::u16string& key, const CellValue&);

}  // namespace rowvane
