#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace rowvane {

class RVInstance;

enum class FontsOf : std::uint8_t { Screen, Printer };

// Returns the width, in report units, that a column needs for its first rows and for an additional text. In a
// grid, the objects above and below the column must fit, too. Returns nothing if no object shows the column.
std::optional<std::int32_t> fittingWidth(RVInstance&, int column, int rows, FontsOf,
                                         std::u16string_view extraText);

}  // namespace rowvane
