#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "core/attributes/expr_root.h"

namespace rowvane {

class RVInstance;

// Puts row numbers (from 0, of the primary buffer) into the order of the keys. Each key is evaluated once for
// a row. Rows without a value for a key come first, whatever its direction; equal rows stay as they are.
void sortRowNumbers(const RVInstance&, const std::vector<SortKey>&, std::vector<std::int32_t>& rows);

// Sorts the rows that are shown by the keys of the data source; false when there is nothing to sort. Whoever
// changed the data also finds their groups and tells the controls: see arrange.h.
bool rvTableResort(RVInstance&);

}  // namespace rowvane
