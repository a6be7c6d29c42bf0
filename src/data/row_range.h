#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;

struct RowSpan {
    std::int32_t first, end;  // from 0; `end` isn't included
};

// Returns the rows that a graph or a document shows. `range` is the number in its definition: one of these
// constants, or the level of a group (from 1) that contains the evaluation row.
inline constexpr std::int32_t currentRowAlone = -2, rowsOfPage = -1, allOfTheRows = 0;
RowSpan rowsOfRange(const RVInstance&, std::int32_t range);

}  // namespace rowvane
