#pragma once

#include <string>

#include "platform/values/cell_value.h"

namespace rowvane {

// What is the same for equal values alone. Numbers and moments are equal as core/compare.h has it, texts with
// all their blanks.
std::u16string valueKey(const CellValue&);
// The same behind any other key.
void appendValueKey(std::u16string& key, const CellValue&);

}  // namespace rowvane
