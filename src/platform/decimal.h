#pragma once

#include <array>
#include <cstdint>

namespace rowvane {

// A decimal number of up to 112 bits and 30 decimals, in the form in which it is stored and handed to hosts:
// 14 bytes of magnitude (little endian), a byte with sign (bit 0) and null (bit 1), a byte with the number of
// decimals. A new one is null.
struct RVDecimal {
    std::array<std::uint8_t, 14> magnitude{};
    std::uint8_t flags = 2;
    std::uint8_t decimals = 0;

    bool isNull() const { return (flags & 2) != 0; }
    bool isNegative() const { return (flags & 1) != 0; }
};
static_assert(sizeof(RVDecimal) == 16);

}  // namespace rowvane
