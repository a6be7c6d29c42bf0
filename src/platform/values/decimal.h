#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace rowvane {

struct NumberDigits;

// A decimal number of up to 112 bits and 30 decimals, in the form in which it is stored and passed to host
// programs: 14 bytes for the magnitude (little-endian), a byte with the sign (bit 0) and null (bit 1), and a
// byte with the number of decimals. A default-constructed number is null.
struct Decimal {
    static constexpr int mostDecimals = 30;

    std::array<std::uint8_t, 14> magnitude{};
    std::uint8_t flags = 2;
    std::uint8_t decimals = 0;

    bool isNull() const { return (flags & 2) != 0; }
    bool isNegative() const { return (flags & 1) != 0; }
};
static_assert(sizeof(Decimal) == 16);

// Results are exact as long as they fit. Otherwise they lose decimals, and halves are rounded away from zero.
// The result is null if an operand is null, if the result is too large even without decimals, and after a
// division by zero.
Decimal operator-(const Decimal& value);
Decimal operator+(const Decimal& a, const Decimal& b);
Decimal operator-(const Decimal& a, const Decimal& b);
Decimal operator*(const Decimal& a, const Decimal& b);
Decimal operator/(const Decimal& a, const Decimal& b);
// The remainder has the sign of `a`.
Decimal operator%(const Decimal& a, const Decimal& b);
Decimal abs(const Decimal& value);

// Returns -1, 0 or 1. Compares the values: 1.5 equals 1.50. Null is less than any number and equals null.
int compare(const Decimal& a, const Decimal& b);
inline std::weak_ordering operator<=>(const Decimal& a, const Decimal& b) {
    return compare(a, b) <=> 0;
}
inline bool operator==(const Decimal& a, const Decimal& b) {
    return compare(a, b) == 0;
}

// Returns the number with this many decimals, rounded or extended with zeros as far as they fit.
Decimal shrDecimalSetScale(const Decimal& value, int decimals);

Decimal shrDecimalFromLong(std::int64_t value);
// Return the shortest decimal that converts back to the same binary number: 0.1 stays 0.1. Return null for
// the largest number, which represents null, and for numbers that are infinite or too large.
Decimal shrDecimalFromDouble(double value);
Decimal shrDecimalFromReal(float value);
// Returns the nearest binary number. For null, returns the largest double, which represents null.
double toDouble(const Decimal& value);
// Returns true if the conversion to double and back gives the same number.
bool fitsDouble(const Decimal& value);
// From this number on, doubles can't represent all whole numbers. So a longer key, such as an account number,
// could become another one.
inline constexpr double allWholeNumbers = 9007199254740992;

// Reads "-12.34" or "1.5e-3", with optional spaces around it. The decimal mark is ".". Returns null for any
// other text.
Decimal shrDecimalFromText(std::u16string_view text);
// Reads a literal in the same form, which may end with a letter ("12.5d"), and rounds it to this many
// decimals.
Decimal shrDecimalParseText(std::u16string_view text, int decimals);
// Returns "-12.34", without trailing zeros, or an empty string for null.
std::u16string shrDecimalToText(const Decimal& value);
NumberDigits digitsOf(const Decimal& value);

}  // namespace rowvane
