#pragma once

namespace rowvane {

class RVInstance;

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
