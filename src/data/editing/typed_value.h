#pragma once

#include <string_view>

#include "core/attributes/text_value.h"

namespace rowvane {

class RVInstance;

// What people mean by a text in the field of a column, from 1: the one way to read what they type, into cells
// and as criteria. It has their marks, and the field's format or mask; a moment keeps what these don't show
// of the value that the row, from 0, has there. The column's length is that of its definition.
TextValue typedValue(const RVInstance&, std::u16string_view text, int row, int column);
// The same for a number, with all of its digits, whatever the column has room for.
PlainNumber typedNumber(const RVInstance&, std::u16string_view text, int column);

}  // namespace rowvane
