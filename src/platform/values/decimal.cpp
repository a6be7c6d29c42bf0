#include "platform/values/decimal.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <cmath>
#include <cstring>
#include <limits>

#include "platform/text/text.h"
#include "platform/values/number_digits.h"

namespace rowvane {

namespace {

using Wide = unsigned __int128;

constexpr int magnitudeBits = 112;
constexpr int mostWideDigits = 38;  // 10^38 is the largest power of ten in 128 bits

constexpr auto powersOfTen = [] {
    std::array<Wide, mostWideDigits + 1> powers{};
    Wide power = 1;
    for (Wide& entry : powers) {
        entry = power;
        power *= 10;
    }
    return powers;
}();

Wide powerOfTen(int exponent) {
    return powersOfTen[static_cast<std::size_t>(exponent)];
}

Wide magnitudeOf(const Decimal& value) {
    std::uint64_t low = 0, high = 0;
    std::memcpy(&low, value.magnitude.data(), 8);
    std::memcpy(&high, value.magnitude.data() + 8, 6);
    return Wide(high) << 64 | low;
}

// Stored numbers can be damaged, so the value is limited.
int decimalsOf(const Decimal& value) {
    return std::min<int>(value.decimals, Decimal::mostDecimals);
}

bool fits(Wide magnitude) {
    return magnitude >> magnitudeBits == 0;
}

Decimal store(Wide magnitude, int decimals, bool negative) {
    Decimal result;
    auto low = static_cast<std::uint64_t>(magnitude), high = static_cast<std::uint64_t>(magnitude >> 64);
    std::memcpy(result.magnitude.data(), &low, 8);
    std::memcpy(result.magnitude.data() + 8, &high, 6);
    result.flags = negative && magnitude != 0;
    result.decimals = static_cast<std::uint8_t>(decimals);
    return result;
}

// A 256-bit number for intermediate results: products, and numbers extended to the same number of decimals.
struct Product {
    Wide low = 0;
    Wide high = 0;

    Product(Wide value) : low(value) {}
    Product(Wide a, Wide b) {
        constexpr Wide half = ~std::uint64_t(0);
        Wide lowLow = (a & half) * (b & half);
        Wide lowHigh = (a & half) * (b >> 64);
        Wide highLow = (a >> 64) * (b & half);
        Wide middle = (lowLow >> 64) + (lowHigh & half) + (highLow & half);
        low = middle << 64 | (lowLow & half);
        high = (a >> 64) * (b >> 64) + (lowHigh >> 64) + (highLow >> 64) + (middle >> 64);
    }

    auto operator<=>(const Product& other) const {
        return high != other.high ? high <=> other.high : low <=> other.low;
    }
    Product& operator+=(const Product& other) {
        low += other.low;
        high += other.high + (low < other.low);
        return *this;
    }
    Product& operator-=(const Product& other) {
        high -= other.high + (low < other.low);
        low -= other.low;
        return *this;
    }
    int bits() const {
        auto width = [](Wide value) {
            auto upper = static_cast<std::uint64_t>(value >> 64);
            return upper ? 64 + std::bit_width(upper) : std::bit_width(static_cast<std::uint64_t>(value));
        };
        return high != 0 ? 128 + static_cast<int>(width(high)) : static_cast<int>(width(low));
    }
    // Divides and returns the remainder.
    std::uint64_t divide(std::uint64_t divisor) {
        Wide rest = high % divisor;
        high /= divisor;
        Wide upper = rest << 64 | low >> 64;
        Wide lower = (upper % divisor) << 64 | static_cast<std::uint64_t>(low);
        low = (upper / divisor) << 64 | lower / divisor;
        return static_cast<std::uint64_t>(lower % divisor);
    }
};

// Removes the last digits. Halves are rounded away from zero.
Product withoutDigits(Product value, int count) {
    if (count <= 0) return value;
    if (count > 78) return Product(0);
    for (--count; count > 0; count -= std::min(count, 19)) {
        value.divide(static_cast<std::uint64_t>(powerOfTen(std::min(count, 19))));
    }
    if (value.divide(10) >= 5) value += Product(1);
    return value;
}

// Returns a result as a Decimal, with fewer decimals if it doesn't fit.
Decimal fitted(const Product& value, int decimals, bool negative, int mostDecimals = Decimal::mostDecimals) {
    if (decimals <= mostDecimals && value.high == 0 && fits(value.low)) {
        return store(value.low, decimals, negative);
    }
    int excess = (value.bits() - magnitudeBits) * 3 / 10;  // a digit has 3.3 bits
    for (int drop = std::max({decimals - mostDecimals, excess, 0}); drop <= decimals; ++drop) {
        // Always round the original value: rounding twice can give another result.
        Product shorter = withoutDigits(value, drop);
        if (shorter.high == 0 && fits(shorter.low)) return store(shorter.low, decimals - drop, negative);
    }
    return {};
}

Product scaled(const Decimal& value, int decimals) {
    Wide magnitude = magnitudeOf(value);
    int more = decimals - decimalsOf(value);
    return more == 0 ? Product(magnitude) : Product(magnitude, powerOfTen(more));
}

Decimal sum(const Decimal& a, const Decimal& b, bool bNegative) {
    if (a.isNull() || b.isNull()) return {};
    int decimals = std::max(decimalsOf(a), decimalsOf(b));
    Product left = scaled(a, decimals), right = scaled(b, decimals);
    bool negative = a.isNegative();
    if (negative == bNegative) {
        left += right;
    } else if (left >= right) {
        left -= right;
    } else {
        right -= left;
        left = right;
        negative = bNegative;
    }
    return fitted(left, decimals, negative);
}

// Reads a complete text of one-byte or two-byte characters.
template <class Char>
Decimal parse(std::basic_string_view<Char> text, int mostDecimals) {
    std::size_t at = 0;
    auto next = [&] { return at < text.size() ? text[at] : Char(0); };
    auto isDigitNext = [&] { return next() >= '0' && next() <= '9'; };
    bool negative = next() == '-';
    if (negative || next() == '+') ++at;

    // Digits after the 38th can't influence the rounding: a Decimal has at most 34 digits.
    Wide magnitude = 0;
    std::int64_t decimals = 0;
    int digits = 0;
    bool any = false, afterPoint = false;
    for (;; ++at) {
        if (next() == '.' && !afterPoint) {
            afterPoint = true;
            continue;
        }
        if (!isDigitNext()) break;
        any = true;
        if (digits < mostWideDigits) {
            magnitude = magnitude * 10 + static_cast<unsigned>(next() - '0');
            if (magnitude != 0) ++digits;
            decimals += afterPoint;
        } else if (!afterPoint) {
            --decimals;
        }
    }
    if (!any) return {};
    if (next() == 'e' || next() == 'E') {
        ++at;
        bool negativeExponent = next() == '-';
        if (negativeExponent || next() == '+') ++at;
        if (!isDigitNext()) return {};
        int exponent = 0;
        for (; isDigitNext(); ++at) exponent = std::min(exponent * 10 + (next() - '0'), 100000);
        decimals += negativeExponent ? exponent : -exponent;
    }
    if (at != text.size()) return {};
    if (magnitude == 0)
        return store(0, static_cast<int>(std::clamp<std::int64_t>(decimals, 0, mostDecimals)), false);
    if (decimals < -mostWideDigits) return {};
    if (decimals < 0) return fitted(Product(magnitude, powerOfTen(static_cast<int>(-decimals))), 0, negative);
    return fitted(Product(magnitude), static_cast<int>(std::min<std::int64_t>(decimals, 1000)), negative,
                  mostDecimals);
}

template <class Float>
Decimal fromFloat(Float value) {
    if (!std::isfinite(value)) return {};
    char text[32];
    auto end = std::to_chars(text, text + sizeof(text), value).ptr;
    return parse(std::string_view(text, end), Decimal::mostDecimals);
}

}  // namespace

Decimal operator-(const Decimal& value) {
    return value.isNull() ? value : store(magnitudeOf(value), decimalsOf(value), !value.isNegative());
}

Decimal abs(const Decimal& value) {
    return value.isNull() ? value : store(magnitudeOf(value), decimalsOf(value), false);
}

Decimal operator+(const Decimal& a, const Decimal& b) {
    return sum(a, b, b.isNegative());
}

Decimal operator-(const Decimal& a, const Decimal& b) {
    return sum(a, b, !b.isNegative());
}

Decimal operator*(const Decimal& a, const Decimal& b) {
    if (a.isNull() || b.isNull()) return {};
    return fitted(Product(magnitudeOf(a), magnitudeOf(b)), decimalsOf(a) + decimalsOf(b),
                  a.isNegative() != b.isNegative());
}

Decimal operator/(const Decimal& a, const Decimal& b) {
    if (a.isNull() || b.isNull()) return {};
    Wide divisor = magnitudeOf(b);
    if (divisor == 0) return {};
    bool negative = a.isNegative() != b.isNegative();
    Wide quotient = magnitudeOf(a) / divisor, rest = magnitudeOf(a) % divisor;
    int decimals = decimalsOf(a) - decimalsOf(b);
    // Long division, digit by digit, until the remainder is 0 or another digit doesn't fit.
    constexpr Wide largest = (Wide(1) << magnitudeBits) - 1;
    while (decimals < 0 || (rest != 0 && decimals < Decimal::mostDecimals)) {
        Wide digit = rest * 10 / divisor;
        if (quotient > (largest - digit) / 10) {
            if (decimals < 0) return {};
            break;
        }
        quotient = quotient * 10 + digit;
        rest = rest * 10 % divisor;
        ++decimals;
    }
    if (rest * 2 >= divisor) ++quotient;
    return fitted(Product(quotient), decimals, negative);
}

Decimal operator%(const Decimal& a, const Decimal& b) {
    if (a.isNull() || b.isNull()) return {};
    Wide rest = magnitudeOf(a), divisor = magnitudeOf(b);
    if (divisor == 0) return {};
    int decimals = std::max(decimalsOf(a), decimalsOf(b));
    if (decimalsOf(b) < decimals) {
        Product wideDivisor = scaled(b, decimals);
        if (wideDivisor > Product(rest)) return a;
        divisor = wideDivisor.low;
    }
    rest %= divisor;
    for (int more = decimals - decimalsOf(a); more > 0; --more) rest = rest * 10 % divisor;
    return store(rest, decimals, a.isNegative());
}

int compare(const Decimal& a, const Decimal& b) {
    if (a.isNull() || b.isNull()) return b.isNull() - a.isNull();
    if (a.isNegative() != b.isNegative()) return a.isNegative() ? -1 : 1;
    int decimals = std::max(decimalsOf(a), decimalsOf(b));
    Product left = scaled(a, decimals), right = scaled(b, decimals);
    if (a.isNegative()) std::swap(left, right);
    return left < right ? -1 : left > right;
}

Decimal shrDecimalSetScale(const Decimal& value, int decimals) {
    if (value.isNull()) return value;
    decimals = std::clamp(decimals, 0, Decimal::mostDecimals);
    if (decimals <= decimalsOf(value)) {
        return fitted(Product(magnitudeOf(value)), decimalsOf(value), value.isNegative(), decimals);
    }
    return fitted(scaled(value, decimals), decimals, value.isNegative());
}

Decimal shrDecimalFromLong(std::int64_t value) {
    auto magnitude = static_cast<std::uint64_t>(value);
    return store(value < 0 ? 0 - magnitude : magnitude, 0, value < 0);
}

Decimal shrDecimalFromDouble(double value) {
    return fromFloat(value);
}

Decimal shrDecimalFromReal(float value) {
    return value == std::numeric_limits<float>::max() ? Decimal() : fromFloat(value);
}

double toDouble(const Decimal& value) {
    return value.isNull() ? std::numeric_limits<double>::max() : toDouble(digitsOf(value));
}

bool fitsDouble(const Decimal& value) {
    return shrDecimalFromDouble(toDouble(value)) == value;
}

Decimal shrDecimalFromText(std::u16string_view text) {
    return parse(trimSpace(text), Decimal::mostDecimals);
}

Decimal shrDecimalParseText(std::u16string_view text, int decimals) {
    text = trimSpace(text);
    if (!text.empty() && isLetter(text.back())) text.remove_suffix(1);
    return parse(text, std::clamp(decimals, 0, Decimal::mostDecimals));
}

std::u16string shrDecimalToText(const Decimal& value) {
    std::u16string text;
    if (!value.isNull()) digitsOf(value).appendPlain(text);
    return text;
}

NumberDigits digitsOf(const Decimal& value) {
    char text[40];
    constexpr std::uint64_t chunk = 10'000'000'000'000'000'000u;  // 10^19
    Wide magnitude = magnitudeOf(value);
    auto upper = static_cast<std::uint64_t>(magnitude / chunk);
    auto lower = static_cast<std::uint64_t>(magnitude % chunk);
    char* end = std::to_chars(text, text + sizeof(text), upper ? upper : lower).ptr;
    if (upper) {
        char digits[20];
        auto length = std::to_chars(digits, digits + sizeof(digits), lower).ptr - digits;
        end = std::fill_n(end, 19 - length, '0');
        end = std::copy_n(digits, length, end);
    }
    NumberDigits result;
    auto length = static_cast<int>(end - text);
    result.assign(std::string_view(text, end), length - decimalsOf(value), value.isNegative());
    return result;
}

}  // namespace rowvane
