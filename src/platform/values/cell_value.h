#pragma once

#include <cstdint>
#include <string_view>
#include <variant>

#include "platform/values/datetime.h"
#include "platform/values/decimal.h"

namespace rowvane {

// A value on its way into a cell or out of it; without one it is null. A text is lent.
using CellValue = std::variant<std::monostate, std::u16string_view, double, float, std::int32_t,
                               std::uint32_t, DateTime, Decimal>;

inline bool isNull(const CellValue& value) {
    return value.index() == 0;
}

}  // namespace rowvane
