#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace rowvane {

struct NumberDigits;

// A decimal number of up to 112 bits and 30 decimals, in the form in which it is stored and handed to hosts:
// 14 bytes of magnitude (little endian), a byte with sign (bit 0) and null (bit 1), a byte with the number of
// decimals. A new one is null.
struct RVDecimal {
    static constexpr int mostDecimals = 30;

    std::array<std::uint8_t, 14> magnitude{};
    std::uint8_t flags = 2;
    std::uint8_t decimals = 0;

    bool isNull() const { return (flags & 2) != 0; }
    bool isNegative() const { return (flags & 1) != 0; }
};
static_assert(sizeof(RVDecimal) == 16);

// Results are exact as long as they fit; otherwise they lose decimals, halves rounded away from zero. A null
// operand, a result that is too large even without decimals and a division by zero give null.
RVDecimal operator-(const RVDecimal& value);
RVDecimal operator+(const RVDecimal& a, const RVDecimal& b);
RVDecimal operator-(const RVDecimal& a, const RVDecimal& b);
RVDecimal operator*(const RVDecimal& a, const RVDecimal& b);
RVDecimal operator/(const RVDecimal& a, const RVDecimal& b);
// The remainder has the sign of the first.
RVDecimal operator%(const RVDecimal& a, const RVDecimal& b);
RVDecimal abs(const RVDecimal& value);

// -1, 0 or 1 by value (1.5 equals 1.50). A null is less than any number and equal to another null.
int compare(const RVDecimal& a, const RVDecimal& b);
inline std::weak_ordering operator<=>(const RVDecimal& a, const RVDecimal& b) {
    return compare(a, b) <=> 0;
}
inline bool operator==(const RVDecimal& a, const RVDecimal& b) {
    return compare(a, b) == 0;
}

// With this many decimals, rounded or filled with zeros as far as they fit.
RVDecimal shrDecimalSetScale(const RVDecimal& value, int decimals);

RVDecimal shrDecimalFromLong(std::int64_t value);
// The shortest decimal that reads back as the same binary number: 0.1 stays 0.1. The null number, infinite
// and too large ones give null.
RVDecimal shrDecimalFromDouble(double value);
RVDecimal shrDecimalFromReal(float value);
// The nearest binary number; of null, the largest one, which stands for null there.
double toDouble(const RVDecimal& value);

// Reads "-12.34" or "1.5e-3", with blanks around it; "." is the decimal mark. Any other text gives null.
RVDecimal shrDecimalFromText(std::u16string_view text);
// The same for a literal, which may end with a letter ("12.5d"), rounded to this many decimals.
RVDecimal shrDecimalParseText(std::u16string_view text, int decimals);
// "-12.34", without zeros at the end; of null, an empty text.
std::u16string shrDecimalToText(const RVDecimal& value);
NumberDigits digitsOf(const RVDecimal& value);

}  // namespace rowvane
