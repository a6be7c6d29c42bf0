#include "control/report_root.h"

#include "core/instance.h"

namespace rowvane {

void arrangeGrid(RVInstance& instance, RVGridColumnOrder::Objects objects) {
    auto* root = dynamic_cast<RVReportRoot*>(instance.root.get());
    if (root && instance.isGridLike()) root->gridColumns.arrange(instance, objects);
}

}  // namespace rowvane
