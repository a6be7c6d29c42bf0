#pragma once

#include <array>
#include <charconv>
#include <cmath>

namespace rowvane {

// Returns the double with the same shortest decimal digits as a float: 0.1, not 0.10000000149.
inline double widen(float value) {
    // Fast path for the most frequent values: few digits and at most two decimals, which a float stores
    // reliably.
    constexpr float most = 1e4;
    const double rounded = std::nearbyint(value * 100.0) / 100;
    if (std::abs(value) < most && static_cast<float>(rounded) == value) return rounded;

    std::array<char, 64> digits;
    char* end = std::to_chars(digits.data(), digits.data() + digits.size(), value).ptr;
    double result = value;
    std::from_chars(digits.data(), end, result);
    return result;
}

}  // namespace rowvane
