#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "core/rows/row_set.h"

namespace rowvane {

// Rows that travel between controls are known by the control where they were made and their id there. Each
// control lists the controls from which it has rows, with how often these were changed: RowSet::origins. It
// comes first in that list itself, unless it got all its rows from another.

// A new name for a control: nonzero, and different on different machines.
std::uint32_t newOwner();
// Before it is handed on: what was changed until now counts as known to others.
void rvRsmSave(RVRsmList&);
// Takes in another control's list. Answers the place in the own list for each of its entries; nothing when
// this control has changes that it hasn't handed on yet, or rows of too many others.
std::optional<std::vector<std::uint32_t>> rvRsmLoad(RVRsmList& own, std::span<const RowOrigin> incoming);

}  // namespace rowvane
