#include "core/rows/snapshot_record.h"

#include "core/instance.h"

namespace rowvane {

RVSnapshotRecord* snapshotOf(const RVInstance& instance) {
    const RVInstance* outermost = &instance;
    while (outermost->parent) outermost = outermost->parent;
    return outermost->snapshot.get();
}

}  // namespace rowvane
