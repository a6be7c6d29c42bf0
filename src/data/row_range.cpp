#include "data/row_range.h"

#include <algorithm>

#include "core/instance.h"
#include "core/rows/table_block.h"

namespace rowvane {

RowSpan rowsOfRange(const RVInstance& instance, std::int32_t range) {
    const RVTableBlock& table = *instance.table;
    const std::int32_t count = table.rowCount(), row = instance.evaluation.row;
    if (range <= currentRowAlone) return {std::clamp(row, 0, count), std::clamp(row + 1, 0, count)};
    if (range == rowsOfPage)
        return {std::max(table.firstVisibleRow, 0), std::min(table.lastVisibleRow + 1, count)};
    RowSpan rows{0, count};
    if (range == allOfTheRows) return rows;
    // Groups of this level or one around it end the rows.
    for (const GroupBreaks::Start& start : groupsOf(instance).starts) {
        if (start.level >= range) continue;
        if (start.row > row) {
            rows.end = start.row;
            break;
        }
        rows.first = start.row;
    }
    return rows;
}

}  // namespace rowvane
