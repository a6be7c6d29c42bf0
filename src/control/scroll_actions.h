#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;
class RVRowvaneCtrl;

enum class ScrollAction : std::uint8_t {
    ToRow,  // from 0
    NextRow,
    PriorRow,
    NextPage,
    PriorPage,
    FirstCell,
    LastCell,
    FirstColumn,
    LastColumn,
    ToColumn,
    ToBeginOfRow,  // the first cell of a row
    NextCell,      // in tab order, also in other rows
    PriorCell,
};

// Makes another cell current and scrolls to it. Does nothing if the pending edit is invalid, or if an event
// handler refuses to leave the cell. Returns false if there is no further cell.
bool goToCell(RVInstance&, ScrollAction, int argument = 0);

// Returns whether at least half of the row is visible. In a preview, whether the row is on the current sheet.
bool isRowVisible(RVRowvaneCtrl&, std::int32_t row);

// Scrolls until the row is visible, without making it current. Returns how far the row has moved in the
// window.
int bringIntoView(RVRowvaneCtrl&, std::int32_t row);

// Scrolls no further than necessary to the tree node that begins with this row, including the groups that
// begin there.
void showTreeNode(RVRowvaneCtrl&, std::int32_t row);

// Like goToCell(). Returns the first visible row, from 1, or 0 if there are no rows.
int scroll(RVInstance&, ScrollAction, int argument = 0);

}  // namespace rowvane
