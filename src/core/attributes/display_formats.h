#pragma once

#include <string>
#include <string_view>

#include "core/types.h"

namespace rowvane {

// Returns a display format in compiled form. If the format is empty or invalid, returns the default format of
// the column type, which is empty for strings. Compiled formats are cached until the regional settings
// change. The reference is valid until the next call.
const std::u16string& rvDisplayFormatCompile(std::u16string_view format, RVColumnType);

// Returns true if the format is empty or valid for values of this type.
bool isDisplayFormat(std::u16string_view format, RVColumnType);

}  // namespace rowvane
