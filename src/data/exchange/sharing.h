#pragma once

#include <cstdint>
#include <vector>

#include "core/instance_registry.h"
#include "core/library_call.h"

namespace rowvane {

class RVInstance;

// Returns the control that owns the displayed rows, with their data source and connection. This is the
// control itself, unless it shares the rows of another one.
RVInstance& rowsOwner(RVInstance&);
const RVInstance& rowsOwner(const RVInstance&);
// Returns the ids of all controls that show these rows, beginning with the owner.
std::vector<std::uint32_t> allThatShow(const RVInstance&);
// Calls work(member) for each of these controls. An event handler can destroy any of them in the meantime.
template <typename Work>
void forAllThatShow(const RVInstance& instance, Work work) {
    for (std::uint32_t id : allThatShow(instance)) {
        const LibraryCall call;  // the control may have been created during the active call
        try {
            if (RVInstance* member = findInstance(id)) work(*member);
        } catch (const InstanceDestroyed&) {
            // The other controls must still be updated.
        }
    }
}

// Lets the secondary control show the rows of the primary one, instead of its own. Each control keeps its own
// definition, current row, groups and aggregates. Returns 0, or RV_ERR_HANDLE if the rows can't be shared.
int shareData(RVInstance& primary, RVInstance& secondary);

// Ends the sharing of rows. A secondary control has no rows afterwards. If the control is a primary one, all
// its secondary controls have none.
void stopSharing(RVInstance&);

// Destroys a control that has no window, or whose window is being destroyed. Controls that share its rows
// have none afterwards. The memory is freed when no active call uses the control.
void destroyControl(RVInstance*);
// The deleter for smart pointers to a control that the host program can access.
struct DestroyControl {
    void operator()(RVInstance* control) const { destroyControl(control); }
};

}  // namespace rowvane
