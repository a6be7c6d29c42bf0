/*
 * Converts text to the value of a column type and reports whether it fits. Dates are recognized by
 * their type first, strings are only measured, and numbers are brought into a plain form before
 * they are parsed and limited to the range of the column. A failed date or decimal results in
 * null, while other numbers keep the nearest or partial value.
 */
#include "core/attributes/text_value.h"

#include <cmath>
#include <limits>

#include "core/attributes/value_text.h"
#include "core/compare.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// Removes the decimals. If the number is out of range, returns the nearest integer, and sets `fits` to false.
template <class Integer>
TextValue wholeNumber(double number, bool isValid) {
    using Limits = std::numeric_limits<Integer>;
    // The decimals are removed before the range is checked. For a signed 32-bit column,
    // 2147483647.5 therefore fits and is reported as rounded, while 2147483648 returns 2147483647
    // and doesn't fit. For an unsigned column, -0.5 becomes 0.
    const double whole = std::trunc(number);
    if (whole < Limits::min()) return {Limits::min(), false};
    if (whole > Limits::max()) return {Limits::max(), false};
    return {static_cast<Integer>(whole), isValid, whole != number};
}

TextValue numberOfText(std::u16string_view text, RVColumnType type, int decimals, NumberForm form) {
    const PlainNumber plain = shrNumberTextPrepare(text, form);
    if (type == RVColumnType::Decimal) {
        const Decimal value = shrDecimalParseText(plain.text, decimals);
        if (value.isNull()) return {{}, false};
        // To detect lost decimals, the text is parsed again with the highest precision and
        // compared: for "12.5" in a column without decimals, the two results differ. A text of
        // only digits and minus signs can't lose any, so the second parse is skipped.
        const bool isRounded = decimals == 0 &&
                               plain.text.find_first_not_of(u"-0123456789") != plain.text.npos &&
                               value != shrDecimalParseText(plain.text, Decimal::mostDecimals);
        return {value, plain.isValid, isRounded};
    }
    const double number = textToDouble(plain.text);
    switch (type) {
        case RVColumnType::Real: {
            using Limits = std::numeric_limits<float>;
            // The range is checked before the cast, because converting a double outside the range
            // of float is undefined in C++.
            if (std::abs(number) > Limits::max())
                return {number > 0 ? Limits::infinity() : -Limits::infinity(), false};
            return {static_cast<float>(number), plain.isValid};
        }
        case RVColumnType::Long:
            return wholeNumber<std::int32_t>(number, plain.isValid);
        case RVColumnType::ULong:
            return wholeNumber<std::uint32_t>(number, plain.isValid);
        default:
            return {number, plain.isValid && std::isfinite(number)};
    }
}

}  // namespace

TextValue valueOfText(std::u16string_view text, RVColumnType type, int length, NumberForm form) {
    if (const auto kind = dateKindOf(type)) {
        const DateTime value = parseDateTime(text, *kind);
        if (value.isNull()) return {{}, false};
        return {value, true};
    }
    switch (type) {
        case RVColumnType::Char:
            // A length below 1 means no limit. A text that is too long is returned whole, and only
            // `fits` tells the caller about it.
            return {text, length < 1 || text.size() <= static_cast<std::size_t>(length)};
        case RVColumnType::Timestamp:
            return {text, true};
        case RVColumnType::Number:
        case RVColumnType::Decimal:
        case RVColumnType::Real:
        case RVColumnType::Long:
        case RVColumnType::ULong:
            return numberOfText(text, type, length, form);
        default:
            // Other types result in null, which counts as fitting.
            return {{}, true};
    }
}

bool sameValue(const CellValue& a, const CellValue& b) {
    // Values of different alternatives are never equal, so the integer 1 differs from the double
    // 1.0. This check also guarantees that get_if() below finds a value.
    if (a.index() != b.index()) return false;
    return std::visit(
        [&](const auto& value) {
            using Value = std::decay_t<decltype(value)>;
            const Value& other = *std::get_if<Value>(&b);
            if constexpr (std::is_same_v<Value, DateTime>)
                return rvCompareDateTime(value, other) == 0;
            else
                return value == other;
        },
        a);
}

}  // namespace rowvane
