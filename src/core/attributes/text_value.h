#pragma once

#include <string_view>

#include "core/types.h"
#include "platform/values/cell_value.h"
#include "platform/values/number_text.h"

namespace rowvane {

// What a text means in a column: a number, a date, the text itself (lent).
struct TextValue {
    CellValue value;  // where it doesn't fit, what can be read of it: the number at its start, or null
    bool fits;        // all of it is such a value, and the column has room for it
};

// Whoever reads a text as a value goes through here. The length is that of the column: characters of a text,
// decimals of a decimal.
TextValue valueOfText(std::u16string_view text, RVColumnType, int length, NumberForm);

// Whether both are the same value of a column: no text differs from an empty one.
bool sameValue(const CellValue&, const CellValue&);

}  // namespace rowvane
