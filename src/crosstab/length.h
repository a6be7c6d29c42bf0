#pragma once

#include <algorithm>

#include "core/attributes/expr_root.h"

namespace rowvane {

// Places and sizes of a definition may be any numbers. These are small enough to add some of them up.
inline constexpr std::int32_t farthest = 1 << 26;
inline std::int32_t lengthOf(std::int64_t length) {
    return static_cast<std::int32_t>(std::clamp<std::int64_t>(length, -farthest, farthest));
}
inline std::int32_t lengthOf(const RVAttribute& attribute) {
    return lengthOf(literalNumber(attribute));
}

}  // namespace rowvane
