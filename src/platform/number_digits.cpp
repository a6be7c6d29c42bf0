#include "platform/number_digits.h"

#include <algorithm>
#include <cassert>
#include <charconv>
#include <cmath>

namespace rowvane {

void NumberDigits::assign(const char* text, int length, int pointPosition, bool isNegative) {
    while (length > 0 && *text == '0') {
        ++text;
        --length;
        --pointPosition;
    }
    while (length > 0 && text[length - 1] == '0') --length;
    assert(length <= static_cast<int>(digits.size()));
    std::copy(text, text + length, digits.begin());
    count = length;
    point = length > 0 ? pointPosition : 0;
    negative = isNegative && length > 0;
}

void NumberDigits::round(int decimals) {
    int kept = point + decimals;
    if (kept >= count) return;
    if (kept < 0) {
        count = 0;
    } else {
        bool up = digits[static_cast<std::size_t>(kept)] >= '5';
        count = kept;
        if (up) {
            while (count > 0 && digits[static_cast<std::size_t>(count - 1)] == '9') --count;
            if (count == 0) {
                digits[0] = '1';
                count = 1;
                ++point;
            } else {
                ++digits[static_cast<std::size_t>(count - 1)];
            }
        }
        while (count > 0 && digits[static_cast<std::size_t>(count - 1)] == '0') --count;
    }
    if (count == 0) {
        point = 0;
        negative = false;
    }
}

void NumberDigits::appendPlain(std::u16string& out, char16_t decimalMark) const {
    if (negative) out += u'-';
    for (int position = -std::max(point, 1); position < decimals(); ++position) {
        if (position == 0) out += decimalMark;
        out += static_cast<char16_t>(at(position));
    }
}

namespace {

template <class Float>
NumberDigits shortestDigits(Float value) {
    assert(std::isfinite(value));
    char text[32];
    char* end = std::to_chars(text, text + sizeof(text), std::abs(value), std::chars_format::scientific).ptr;
    char* exponentStart = std::find(text, end, 'e');
    int exponent = 0;
    std::from_chars(exponentStart + (exponentStart[1] == '+' ? 2 : 1), end, exponent);
    // "d.ddd" -> "dddd"
    char* last = exponentStart;
    if (last - text > 1) last = std::copy(text + 2, exponentStart, text + 1);
    NumberDigits result;
    result.assign(text, static_cast<int>(last - text), exponent + 1, value < 0);
    return result;
}

}  // namespace

NumberDigits digitsOf(double value) {
    return shortestDigits(value);
}

NumberDigits digitsOf(float value) {
    return shortestDigits(value);
}

}  // namespace rowvane
