#pragma once

#include <string>
#include <string_view>

#include "core/types.h"

namespace rowvane {

// The compiled form of a display format for values of a type; an empty or malformed one gives that of the
// type's default, which is empty for texts. Formats are compiled once and again when the regional settings
// change. Good until the next call.
const std::u16string& rvDisplayFormatCompile(std::u16string_view format, RVColumnType);

// Whether it makes sense for such values.
bool isDisplayFormat(std::u16string_view format, RVColumnType);

}  // namespace rowvane
