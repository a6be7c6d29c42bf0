#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "core/rows/row_set.h"

namespace rowvane {

// Rows that controls exchange are identified by the control in which they were created, and by their id
// there. Each control has a list of the controls from which it has rows, with the number of their changes:
// RowSet::origins. The control itself is the first entry, unless all of its rows come from another one.

// Returns a new random name for a control. It isn't 0, and differs between machines.
std::uint32_t newOwner();
// Marks all changes as known to other controls. Called when the list is sent.
void rvRsmSave(RVRsmList&);
// Adds the list of another control to the own one. Returns the position in the own list for each of its
// entries. Returns nothing if this control has changes that it hasn't sent yet, or if there would be too many
// controls in the list.
std::optional<std::vector<std::uint32_t>> rvRsmLoad(RVRsmList& own, std::span<const RowOrigin> incoming);

}  // namespace rowvane
