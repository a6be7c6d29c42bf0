#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "core/attributes/expr_root.h"

namespace rowvane {

class RVInstance;

// Sorts row numbers (from 0, in the primary buffer) by the keys. Each key is evaluated once for each row.
// Rows in which a key is null come first, whatever its direction. Rows with equal keys keep their order.
void sortRowNumbers(const RVInstance&, const std::vector<SortKey>&, std::vector<std::int32_t>& rows);

// Sorts the visible rows by the keys of the data source. Returns false if there is nothing to sort. The
// caller must then find the groups again and notify the controls, see arrange.h.
bool rvTableResort(RVInstance&);

}  // namespace rowvane
