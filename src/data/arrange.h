#pragma once

#include <string_view>

namespace rowvane {

class RVInstance;

// Brings rows into the order of the sort, filters them, finds their groups, and puts groups into their own
// order. Runs whenever rows came, went or were moved.
void arrangeRows(RVInstance&);

// Sorts the rows as the user or host asks for it: accepts the typed text first, and goes to the first row. 1
// sorted, 0 nothing to sort, -1 the text was refused.
int rvTableSort(RVInstance&);

// Takes a new filter, or none for an empty text; rows move when it is applied. False when it doesn't compile.
bool rvFilterSet(RVInstance&, std::u16string_view text);
// Rows that don't pass go to the filter buffer. Those in it come back when there is another filter.
void rvFilterApply(RVInstance&);
// Filters as the user or host asks for it: accepts the typed text first, and goes to the first row. How many
// rows are hidden now, -1 when the text was refused.
int rvTableFilter(RVInstance&);

// Finds where groups start, and sorts whole groups where a level asks for it.
void rvGroupsRecalc(RVInstance&);
// The same for a row that came behind all others.
void rvGroupLastRow(RVInstance&);
// In a window, rows don't jump away from who fills them in: new ones stay in the group where they were put,
// and changed ones, too, where groups are neither summed up nor ordered by a sum.
bool keepsEditedRowsInPlace(const RVInstance&);
// Whether items have changed so that a layout has to do it.
bool hasPendingGrouping(RVInstance&);
// Before the rows are printed or written: then all stand in their groups.
void arrangeGroups(RVInstance&);

}  // namespace rowvane
