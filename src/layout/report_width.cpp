#include "layout/report_width.h"

#include <algorithm>

#include "core/attributes/units.h"
#include "core/expression.h"
#include "core/instance.h"

namespace rowvane {

namespace {

template <typename Work>
void forEachWithWidth(const RVInstance& instance, Work work) {
    for (const RVBand* band : instance.bands())
        for (auto& gob : band->objects())
            if (!gob->sizeToDisplay && gob->kind() != RVGobKind::Crosstab) work(*gob);
}

}  // namespace

void rvReportComputeWidth(RVInstance& instance) {
    instance.designWidth = 0;
    forEachWithWidth(instance, [&](const RVGob& gob) {
        if (gob.visible && rvExprEvalIntAttr(instance, gob.visible) == 0) return;
        instance.designWidth = std::max(instance.designWidth, gob.designRightWithBorder(instance));
    });
}

std::int32_t widthOnPaper(const RVInstance& instance) {
    std::int32_t width = 0;
    forEachWithWidth(instance, [&](const RVGob& gob) {
        if (!gob.isHidden()) width = std::max(width, gob.designRight());
    });
    return rvUnitsToPixelsX(instance, width);
}

}  // namespace rowvane
