#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;

struct RowSpan {
    std::int32_t first, end;  // from 0
};

// The rows that a graph or a document shows, by the number in its definition: those of the page, all, or
// above 0 the group of that level around the evaluation row.
inline constexpr std::int32_t currentRowAlone = -2, rowsOfPage = -1, allOfTheRows = 0;
RowSpan rowsOfRange(const RVInstance&, std::int32_t range);

}  // namespace rowvane
