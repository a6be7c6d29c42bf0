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
struct Decimal {
    static constexpr int mostDecimals = 30;

    std::array<std::uint8_t, 14> magnitude{};
    std::uint8_t flags = 2;
    std::uint8_t decimals = 0;

    bool isNull() const { return (flags & 2) != 0; }
    bool isNegative() const { return (flags & 1) != 0; }
};
static_assert(sizeof(Decimal) == 16);

// Results are exact as long as they fit; otherwise they lose decimals, halves rounded away from zero. A null
// operand, a result that is too large even without decimals and a division by zero give null.
Decimal operator-(const Decimal& value);
Decimal operator+(const Decimal& a, const Decimal& b);
Decimal operator-(const Decimal& a, const Decimal& b);
Decimal operator*(const Decimal& a, const Decimal& b);
Decimal operator/(const Decimal& a, const Decimal& b);
// The remainder has the sign of the first.
Decimal operator%(const Decimal& a, const Decimal& b);
Decimal abs(const Decimal& value);

// -1, 0 or 1 by value (1.5 equals 1.50). A null is less than any number and equal to another null.
int compare(const Decimal& a, const Decimal& b);
inline std::weak_ordering operator<=>(const Decimal& a, const Decimal& b) {
    return compare(a, b) <=> 0;
}
inline bool operator==(const Decimal& a, const Decimal& b) {
    return compare(a, b) == 0;
}

// With this many decimals, rounded or filled with zeros as far as they fit.
Decimal shrDecimalSetScale(const Decimal& value, int decimals);

Decimal shrDecimalFromLong(std::int64_t value);
// The shortest decimal that reads back as the same binary number: 0.1 stays 0.1. The null number, infinite
// and too large ones give null.
Decimal shrDecimalFromDouble(double value);
Decimal shrDecimalFromReal(float value);
// The nearest binary number; of null, the largest one, which stands for null there.
double toDouble(const Decimal& value);
// Whether it can be had back from there.
bool fitsDouble(const Decimal& value);
// From here on binary numbers leave whole numbers out: the next one would be another account.
inline constexpr double allWholeNumbers = 9007199254740992;

// Reads "-12.34" or "1.5e-3", with blanks around it; "." is the decimal mark. Any other text gives null.
Decimal shrDecimalFromText(std::u16string_view text);
// The same for a literal, which may end with a letter ("12.5d"), rounded to this many decimals.
Decimal shrDecimalParseText(std::u16string_view text, int decimals);
// "-12.34", without zeros at the end; of null, an empty text.
std::u16string shrDecimalToText(const Decimal& value);
NumberDigits digitsOf(const Decimal& value);

}  // namespace rowvane
