#include "layout/tree_indent.h"

#include <algorithm>
#include <cstdint>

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
    const std::int64_t steps = level + (instance.tree->nodeIcons ? 1 : 0);
    const std::int64_t indent = std::clamp<std::int64_t>(instance.tree->indent * steps, INT32_MIN, INT32_MAX);
    return rvUnitsToPixelsX(instance, static_cast<std::int32_t>(indent)) +
           2 * rvZoomPixelsX(instance, treeIconSize);
}

}  // namespace rowvane
