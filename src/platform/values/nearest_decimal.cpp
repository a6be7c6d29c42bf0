#include "platform/values/nearest_decimal.h"

#include <cmath>

namespace rowvane {

namespace {

// Rounds a number below 2^52 without a function call.
double nearestWhole(double size) {
    constexpr double noFractions = 0x1p52;
    return size + noFractions - noFractions;
}

}  // namespace

double nearestDecimal(double value) {
    const double size = std::abs(value);
    // The error of a sum consists of the last bits of its terms, so it is a multiple of 2^-64. Other small
    // numbers, such as 1.6e-19, aren't.
    constexpr double rest = 1e-15, lastBits = 0x1p64;
    if (size < rest) return nearestWhole(size * lastBits) == size * lastBits ? 0 : value;

    constexpr double least = 1e-9, most = 1e12;
    if (!(size > least && size < most)) return value;
    // Fast path for numbers with few decimals. Dates and times in seconds need six decimals: the next
    // microsecond is hardly farther away than a rounding error.
    constexpr double sixDecimals = 1e6, moments = 0x1p32;
    if (size < moments && nearestWhole(size * sixDecimals) / sixDecimals == size) return value;

    // Find the nearest number with 14 digits. The error of products of up to four numbers is below this
    // limit, but the distance to any other number with 15 digits is larger.
    constexpr double fourteenDigits = 1e13, error = 8e-16;
    double scale = 10;
    while (size * scale < fourteenDigits) scale *= 10;
    const double shorter = nearestWhole(size * scale) / scale;
    return std::abs(size - shorter) > error * size ? value : std::copysign(shorter, value);
}

}  // namespace rowvane
