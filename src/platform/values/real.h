#pragma once

#include <array>
#include <charconv>

namespace rowvane {

// The double that has the digits of a float: 0.1, not 0.10000000149.
inline double widen(float value) {
    std::array<char, 64> digits;
    char* end = std::to_chars(digits.data(), digits.data() + digits.size(), value).ptr;
    double result = value;
    std::from_chars(digits.data(), end, result);
    return result;
}

}  // namespace rowvane
