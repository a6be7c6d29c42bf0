#pragma once

#include <cstdint>
#include <string_view>
#include <variant>

#include "platform/values/datetime.h"
#include "platform/values/decimal.h"

namespace rowvane {

// A value that is written to a cell or read from it. monostate is null. The string isn't owned.
using CellValue = std::variant<std::monostate, std::u16string_view, double, float, std::int32_t,
                               std::uint32_t, DateTime, Decimal>;

inline bool isNull(const CellValue& value) {
    return value.index() == 0;
}

}  // namespace rowvane
