#include "layout/report_width.h"

#include <algorithm>

#include "core/expression.h"
#include "core/instance.h"

namespace rowvane {

void rvReportComputeWidth(RVInstance& instance) {
    instance.designWidth = 0;
    for (const RVBand* band : instance.bands()) {
        for (auto& gob : band->objects()) {
            if (gob->sizeToDisplay || gob->kind() == RVGobKind::Crosstab) continue;
            if (gob->visible && rvExprEvalIntAttr(instance, gob->visible) == 0) continue;
            instance.designWidth = std::max(instance.designWidth, gob->designRight(instance));
        }
    }
}

}  // namespace rowvane
