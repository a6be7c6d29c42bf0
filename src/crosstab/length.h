#pragma once

#include <algorithm>

#include "core/attributes/expr_root.h"

namespace rowvane {

// Definitions can contain any positions and sizes. These functions limit them, so that the sum of several
// lengths doesn't overflow.
inline constexpr std::int32_t farthest = 1 << 26;
inline std::int32_t lengthOf(std::int64_t length) {
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(length, -farthest, farthest));
}
inline std::int32_t lengthOf(const RVAttribute& attribute) {
    return lengthOf(literalNumber(attribute));
}

}  // namespace rowvane
