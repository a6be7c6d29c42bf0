#pragma once

#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/database/database.h"

// How the texts and numbers that databases give enter cells, whichever database it is. All answer whether the
// value went in unharmed.
namespace rowvane {

// The decimals of numbers for which none are declared: more than people type.
inline constexpr int undeclaredScale = 10;

inline bool storeInteger(CellValue& cell, DbType type, std::int64_t value) {
    constexpr std::int64_t exact = std::int64_t{1} << 53;
    switch (type) {
        case DbType::Long:
            cell = static_cast<std::int32_t>(value);
            return value == static_cast<std::int32_t>(value);
        case DbType::ULong:
            cell = static_cast<std::uint32_t>(value);
            return value == static_cast<std::uint32_t>(value);
        case DbType::Double:
            cell = static_cast<double>(value);
            return value >= -exact && value <= exact;
        case DbType::Real:
            cell = static_cast<float>(value);
            return true;
        case DbType::Decimal:
            cell = shrDecimalFromLong(value);
            return true;
        default:
            return false;
    }
}

inline bool storeReal(CellValue& cell, DbType type, double value) {
    constexpr double tooLarge = 9223372036854775808.0;
    if (!std::isfinite(value)) return false;
    switch (type) {
        case DbType::Double:
            cell = value;
            return true;
        case DbType::Real:
            if (std::abs(value) > std::numeric_limits<float>::max()) return false;
            cell = static_cast<float>(value);
            return true;
        case DbType::Decimal: {
            Decimal decimal = shrDecimalFromDouble(value);
            cell = decimal;
            return !decimal.isNull();
        }
        default:
            return value == std::trunc(value) && std::abs(value) < tooLarge &&
                   storeInteger(cell, type, static_cast<std::int64_t>(value));
    }
}

// Texts of a cell are kept in `buffer`.
bool storeText(CellValue&, DbType, std::string_view utf8, std::u16string& buffer);
void storeHexadecimal(CellValue&, std::span<const std::byte>, std::u16string& buffer);

// Of binary data that is given as 0x1A2B, the prefix optional; none when it is nothing of the kind.
std::optional<std::string> bytesOf(std::u16string_view hexadecimal);

// Why a value of a result didn't enter its cell. Rows count from 1.
std::u16string misfitText(std::int64_t row, std::u16string_view column, std::string_view value);

}  // namespace rowvane
