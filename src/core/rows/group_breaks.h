#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "core/rows/row_log.h"

namespace rowvane {

class RVInstance;

// Where groups start, in the order of the rows. With a group of one level, groups of all deeper levels start
// as well; the first row starts all.
struct GroupBreaks {
    struct Start {
        std::int32_t row = 0;
        std::int32_t level = 0;  // the outermost that starts, from 0
    };
    std::vector<Start> starts;
    RowLog::Moment found;        // the rows for which these are all; at none they are found for whoever asks
    RowLog::Moment arranged;     // those that a window keeps where people put them stood in their groups, too
    bool isSortPending = false;  // of groups that are sorted

    // The start at or behind a row; the end when there is none.
    std::vector<Start>::const_iterator from(std::int32_t row) const {
        return std::lower_bound(starts.begin(), starts.end(), row,
                                [](const Start& start, std::int32_t value) { return start.row < value; });
    }
    // The outermost level that starts at a row; `none` when no group does.
    std::int32_t firstLevelThatBreaks(std::int32_t row, std::int32_t none = -1) const {
        auto start = from(row);
        return start != starts.end() && start->row == row ? start->level : none;
    }

    // The same rows come back with another log.
    void moveOn(RowLog::Moment before, RowLog::Moment now) {
        if (before == RowLog::Moment()) now = before;
        for (RowLog::Moment* moment : {&found, &arranged})
            *moment = *moment == before ? now : RowLog::Moment();
    }
};

// Those of a report for the present rows, which keep their order. Whoever lays out, prints or writes has them
// in groupBreaks: see data/arrange.h. Implemented in data/.
const GroupBreaks& groupsOf(const RVInstance&);

}  // namespace rowvane
