#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;

// Functions to be called after the rows in the primary buffer have changed. They invalidate aggregates, keep
// the current cells in their rows, and notify all controls that show these rows, which then update their
// layout and repaint. Rows start at 0, columns at 1.
void itemChanged(RVInstance&, int row, int column);
void criterionChanged(RVInstance&, int row, int column);  // a criterion of the query mode, not data
void rowsInserted(RVInstance&, int row, int count);  // in a window, they join the group of the previous row
// Updates the groups after a row from the database has been appended. All other updates follow when
// rowsReplaced() is called.
void rowArrived(RVInstance&);
// If the current row was removed, the row `successor` becomes the current one. This is its number after the
// removal.
void rowsRemoved(RVInstance&, int row, int count, int successor);
// Call rowsReplaced() after rows have been replaced or reordered. It finds the groups again. `CurrentRow`
// specifies the current row of this control:
// - Stays: the same row, or the row that now has its number
// - First: the first row; the window scrolls to the top
// - FirstOrNone: like First, but the host program is also notified if there are no rows
// - FirstSorted: like First, but the host program is only notified if this is another row than before
//
// Other controls that show the rows stay in their current row.
enum class CurrentRow : std::uint8_t { Stays, First, FirstOrNone, FirstSorted };
void rowsReplaced(RVInstance&, CurrentRow = CurrentRow::Stays);
// Scrolls all windows to the top after a retrieve with another statement or other arguments.
void otherRowsRetrieved(RVInstance&);
// Finds the groups again after values have changed, even in a window, where changed rows usually stay in
// their group.
void groupsChanged(RVInstance&);
// Call it after an update has stored values in the rows that the database has generated, such as keys, and
// before the host program is notified. Pending edits are found by these values after a retrieve.
void rowsSaved(RVInstance&);
// Call it after the status of rows has changed, but not their values. Functions such as isRowModified() then
// return other results.
void marksChanged(RVInstance&);

}  // namespace rowvane
