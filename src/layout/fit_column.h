#pragma once

#include <cstdint>
#include <string_view>

namespace rowvane {

class RVInstance;

enum class FontsOf : std::uint8_t { Screen, Printer };

// Makes a column as wide as what its cells show in the first rows, and some text beside it. In a grid what
// stands above and below it fits too. Answers 0, -2 when nothing shows such a column.
int fitColumn(RVInstance&, int column, int rows, FontsOf, std::u16string_view extraText);

}  // namespace rowvane
