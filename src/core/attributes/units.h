#pragma once

#include <cstdint>

#include "core/attributes/expr_root.h"
#include "core/types.h"

namespace rowvane {

class RVInstance;

// These functions convert lengths between the units of the report and pixels of the current device at the
// current zoom.
std::int32_t rvUnitsToPixels(const RVInstance&, Axis, std::int32_t length);
std::int32_t rvPixelsToUnits(const RVInstance&, Axis, std::int32_t pixels);

inline std::int32_t rvUnitsToPixelsX(const RVInstance& i, std::int32_t v) {
    return rvUnitsToPixels(i, Axis::Horizontal, v);
}
inline std::int32_t rvUnitsToPixelsY(const RVInstance& i, std::int32_t v) {
    return rvUnitsToPixels(i, Axis::Vertical, v);
}
inline std::int32_t rvPixelsToUnitsX(const RVInstance& i, std::int32_t v) {
    return rvPixelsToUnits(i, Axis::Horizontal, v);
}
inline std::int32_t rvPixelsToUnitsY(const RVInstance& i, std::int32_t v) {
    return rvPixelsToUnits(i, Axis::Vertical, v);
}

}  // namespace rowvane
