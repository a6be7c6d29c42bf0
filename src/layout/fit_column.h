#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace rowvane {

class RVInstance;

enum class FontsOf : std::uint8_t { Screen, Printer };

// How wide a column has to be for what its cells show in the first rows, and some text beside it, in units of
// the report. In a grid what stands above and below it fits too. None when nothing shows such a column.
std::optional<std::int32_t> fittingWidth(RVInstance&, int column, int rows, FontsOf,
                                         std::u16string_view extraText);

}  // namespace rowvane
