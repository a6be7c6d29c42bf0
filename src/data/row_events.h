#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;

// After a change of rows in the primary buffer: aggregates wait to be computed again, current rows keep to
// their rows, and every control that shows these rows lays out and paints. Rows from 0, columns from 1.
void itemChanged(RVInstance&, int row, int column);
void criterionChanged(RVInstance&, int row, int column);  // what the user looks for, not data
void rowsInserted(RVInstance&, int row, int count);       // they join the group before them
// One more came from the database, behind the others. Groups take it in; the rest waits for rowsReplaced().
void rowArrived(RVInstance&);
// A current row among those that went becomes `successor`, a number after the removal.
void rowsRemoved(RVInstance&, int row, int count, int successor);
// They are others, or stand in another order: then their groups do, too. The caller stays in its row, if
// that is still there, or goes to the first, and its window to the top. That there is none is only told for
// `FirstOrNone`: otherwise some may be on their way. Of `FirstSorted` the owner only hears when it is another
// one than before.
enum class CurrentRow : std::uint8_t { Stays, First, FirstOrNone, FirstSorted };
void rowsReplaced(RVInstance&, CurrentRow = CurrentRow::Stays);
// The rows that have come aren't those that people were reading: all windows begin at the top.
void otherRowsCame(RVInstance&);
// By other values rows belong to other groups, also those that would stay in theirs while people type.
void groupsChanged(RVInstance&);
// They are the same, but count as changed, new or neither: isRowModified() and its like answer otherwise.
void marksChanged(RVInstance&);

}  // namespace rowvane
