#pragma once

#include <string_view>

#include "core/attributes/text_value.h"

namespace rowvane {

class RVInstance;

// Converts text that the user has typed for a column (from 1). All text from cells and criteria is converted
// here. It is read with the regional settings of the user, and the edit format or mask of the column. If the
// format doesn't show all parts of a date and time, the others are those of the value in `row` (from 0). A
// text that shows null in this format is null.
TextValue typedValue(const RVInstance&, std::u16string_view text, int row, int column);
// Returns a typed number with all its digits, even if the column can't store them.
PlainNumber typedNumber(const RVInstance&, std::u16string_view text, int column);

}  // namespace rowvane
