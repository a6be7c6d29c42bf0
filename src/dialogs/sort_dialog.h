#pragma once

#include <optional>
#include <vector>

#include "core/attributes/expr_root.h"

namespace rowvane {

class RVInstance;

// Shows a dialog in which the user changes the sort order of the rows. Returns nothing if the user canceled
// or if the report shows no messages. Returns an empty list if the user removed all keys.
std::optional<std::vector<SortKey>> rvSortDialog(RVInstance&);

}  // namespace rowvane
