#include "layout/tree_indent.h"

#include "core/attributes/units.h"
#include "core/instance.h"
#include "layout/borders.h"
#include "objects/tree_settings.h"

namespace rowvane {

int rvZoomPixelsX(const RVInstance& instance, int pixels) {
    return rvScaleAtLeastOne(pixels, RVPaintAccentHelper(instance).factorX());
}

int rvTreeIndentPixels(const RVInstance& instance, int level) {
    if (!instance.tree) return 0;
    const int steps = level + (instance.tree->nodeIcons ? 1 : 0);
    return rvUnitsToPixelsX(instance, instance.tree->indent * steps) +
           2 * rvZoomPixelsX(instance, treeIconSize);
}

}  // namespace rowvane
