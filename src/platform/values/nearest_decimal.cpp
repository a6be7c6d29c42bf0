#include "platform/values/nearest_decimal.h"

#include <cmath>

namespace rowvane {

namespace {

// Below 2^52, without a call.
double nearestWhole(double size) {
    constexpr double noFractions = 0x1p52;
    return size + noFractions - noFractions;
}

}  // namespace

double nearestDecimal(double value) {
    const double size = std::abs(value);
    // What a sum leaves consists of the last bits of its terms. 1.6e-19 has more of them.
    constexpr double rest = 1e-15, lastBits = 0x1p64;
    if (size < rest) return nearestWhole(size * lastBits) == size * lastBits ? 0 : value;

    constexpr double least = 1e-9, most = 1e12;
    if (!(size > least && size < most)) return value;
    // Most numbers have few decimals. Moments in seconds need six: the next microsecond is hardly farther
    // away than an error.
    constexpr double sixDecimals = 1e6, moments = 0x1p32;
    if (size < moments && nearestWhole(size * sixDecimals) / sixDecimals == size) return value;

    // The nearest number with 14 digits. Products of four numbers are no farther away, and no other number
    // with 15 digits is as near.
    constexpr double fourteenDigits = 1e13, error = 8e-16;
    double scale = 10;
    while (size * scale < fourteenDigits) scale *= 10;
    const double shorter = nearestWhole(size * scale) / scale;
    return std::abs(size - shorter) > error * size ? value : std::copysign(shorter, value);
}

}  // namespace rowvane
