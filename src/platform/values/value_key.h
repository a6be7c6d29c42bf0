#pragma once

#include <string>

#include "platform/values/cell_value.h"

namespace rowvane {

// Adds what is the same for equal values alone, behind any other key.
void appendValueKey(std::u16string& key, const CellValue&);

}  // namespace rowvane
