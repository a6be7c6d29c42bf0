#pragma once

#include <optional>
#include <string_view>

#include "platform/values/cell_value.h"

namespace rowvane {

struct RVColumnDef;

// What a text means in a column: a number, a date, the text itself (lent). It isn't checked against the rules
// of the column; a number that doesn't read gives what can be read of it, a date that doesn't read nothing at
// all.
std::optional<CellValue> valueOfText(std::u16string_view text, const RVColumnDef&);

// Whether both are the same value of a column: no text differs from an empty one.
bool sameValue(const CellValue&, const CellValue&);

}  // namespace rowvane
