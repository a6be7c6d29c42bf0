#pragma once

#include <cstdint>
#include <vector>

namespace rowvane {

class RVInstance;

// The control that owns the rows that this one shows, with their source and connection: itself, or that with
// which it shares them.
RVInstance& rowsOwner(RVInstance&);
const RVInstance& rowsOwner(const RVInstance&);
// The numbers of all that show these rows, the owner first.
std::vector<std::uint32_t> allThatShow(const RVInstance&);

// Several controls show one set of rows: the primary owns it, the others leave their own rows for it.
// Definitions, current rows, groups and aggregates stay each control's own. 0 done, -5 refused without any
// change.
int shareData(RVInstance& primary, RVInstance& secondary);

// Ends the sharing of a control: a secondary stands without rows then, a primary leaves all its secondaries
// so.
void stopSharing(RVInstance&);

// For owners of a control that hosts can reach: ends its sharing with it.
struct EndSharing {
    void operator()(RVInstance*) const;
};

}  // namespace rowvane
