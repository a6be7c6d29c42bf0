#pragma once

#include <optional>
#include <vector>

#include "core/attributes/expr_root.h"

namespace rowvane {

class RVInstance;

// Lets people say in which order the rows come, beginning with the order that holds. None when they cancelled
// or the report shows no messages; no keys when they left none.
std::optional<std::vector<SortKey>> rvSortDialog(RVInstance&);

}  // namespace rowvane
