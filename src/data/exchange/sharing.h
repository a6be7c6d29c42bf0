#pragma once

#include <cstdint>
#include <vector>

#include "core/instance_registry.h"
#include "core/library_call.h"

namespace rowvane {

class RVInstance;

// The control that owns the rows that this one shows, with their source and connection: itself, or that with
// which it shares them.
RVInstance& rowsOwner(RVInstance&);
const RVInstance& rowsOwner(const RVInstance&);
// The numbers of all that show these rows, the owner first.
std::vector<std::uint32_t> allThatShow(const RVInstance&);
// Calls work(member) for each of them. Programs that hear of one may end any.
template <typename Work>
void forAllThatShow(const RVInstance& instance, Work work) {
    for (std::uint32_t id : allThatShow(instance)) {
        const LibraryCall call;  // it may be younger than the one that changed the rows
        try {
            if (RVInstance* member = findInstance(id)) work(*member);
        } catch (const InstanceDestroyed&) {
            // The others still have to hear of it.
        }
    }
}

// Several controls show one set of rows: the primary owns it, the others leave their own rows for it.
// Definitions, current rows, groups and aggregates stay each control's own. Returns 0, or RV_ERR_HANDLE if
// nothing was changed.
int shareData(RVInstance& primary, RVInstance& secondary);

// Ends the sharing of a control: a secondary stands without rows then, a primary leaves all its secondaries
// so.
void stopSharing(RVInstance&);

// Ends a control without a window, or one whose window is going: who shares its rows stands without them, and
// everything that belongs to it is freed as soon as nobody is at work with it.
void destroyControl(RVInstance*);
// For owners of a control that hosts can reach.
struct DestroyControl {
    void operator()(RVInstance* control) const { destroyControl(control); }
};

}  // namespace rowvane
