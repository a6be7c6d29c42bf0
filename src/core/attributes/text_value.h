#pragma once

#include <string_view>

#include "core/types.h"
#include "platform/values/cell_value.h"
#include "platform/values/number_text.h"

namespace rowvane {

// The value of a text for a column type. Strings refer to the original text.
struct TextValue {
    // If `fits` is false: null, or the part that could be read, such as the number at the beginning.
    CellValue value;
    bool fits;               // the whole text is valid, and the column is large enough
    bool isRounded = false;  // the number has decimals, but the column only contains integers
};

// Converts a text to a value. All code uses this function for it. `length` is the length of the column: the
// maximum number of characters of a string, or the decimals of a DECIMAL.
TextValue valueOfText(std::u16string_view text, RVColumnType, int length, NumberForm);

// Returns true if two values of a column are equal. An empty string differs from null.
bool sameValue(const CellValue&, const CellValue&);

}  // namespace rowvane
