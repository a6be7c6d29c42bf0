#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "core/rows/row_log.h"

namespace rowvane {

class RVInstance;

// The rows at which groups begin. If a group begins, the groups of all deeper levels begin, too. All groups
// begin at the first row.
struct GroupBreaks {
    struct Start {
        std::int32_t row = 0;
        std::int32_t level = 0;  // the outermost level that begins, from 0
    };
    std::vector<Start> starts;
    // The state of the rows for which `starts` was computed; empty if it must be computed again.
    RowLog::Moment found;
    // The last state in which all rows were sorted into their groups. A window doesn't move rows while the
    // user edits them.
    RowLog::Moment arranged;
    bool isSortPending = false;  // groups have sort keys, and aren't sorted yet

    // Returns the first start at or after a row, or the end if there is none.
    std::vector<Start>::const_iterator from(std::int32_t row) const {
        return std::lower_bound(starts.begin(), starts.end(), row,
                                [](const Start& start, std::int32_t value) { return start.row < value; });
    }
    // Returns the outermost level that begins at a row, or `none` if no group begins there.
    std::int32_t firstLevelThatBreaks(std::int32_t row, std::int32_t none = -1) const {
        auto start = from(row);
        return start != starts.end() && start->row == row ? start->level : none;
    }
};

// Returns the groups of a report for its current rows, without moving rows. Code that needs sorted groups
// calls arrangeGroups first: see data/arrange.h. Implemented in data/.
const GroupBreaks& groupsOf(const RVInstance&);

}  // namespace rowvane
