#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/instance.h"
#include "data/editing/current_cell.h"

namespace rowvane {

class RVTableBlock;

// In query mode, a control displays rows of empty cells instead of its data. The user types criteria into
// these cells, which restrict the rows of the next retrieve. A record must meet all criteria of one of the
// rows. The criteria are kept when the data is displayed again.

// Returns whether the control can change between its data and the criteria. Its rows must come from one plain
// select.
bool canChangeQueryMode(const RVInstance&);

// Changes from the data to the criteria or back, and goes to the first cell. Returns false if the control
// doesn't support this, or if the pending edit was refused: without this criterion, too many rows would be
// retrieved.
bool rvQueryModeToggle(RVInstance&);

// Adds a row at the top in which the user chooses the sort order, or removes it. Displays the criteria.
bool rvQuerySortToggle(RVInstance&);

// Removes all criteria, and the row with the sort order.
void rvQueryClear(RVInstance&);

// Copies the criteria of a previous data source. Columns are found by their names.
void rvQueryCriteriaRebuild(RVInstance&, const RVTableBlock& before);

// The rows that contain criteria, from 0: all except the one with the sort order.
struct CriteriaRows {
    int first, end;
};
CriteriaRows criteriaRows(const RVInstance&);

// criteriaText() returns the criteria, with one line for each row and tabs between the columns. It returns an
// empty string if there are none. setCriteriaText() sets them, and ignores those for which there is no cell.
std::u16string criteriaText(const RVInstance&);
void setCriteriaText(RVInstance&, std::u16string_view text);

// Returns the text of each cell, for RVTableBlock::searched.
std::vector<std::u16string> criteriaCells(const RVInstance&);
// Returns whether the criteria have changed since the rows were retrieved.
bool hasOtherCriteria(const RVInstance&);

// For withDataShown(): leaveCriteria() displays the data if the control is in query mode. returnToCriteria()
// then restores the criteria, the current cell, and the pending edit.
struct PlaceInCriteria {
    RowReference row;
    EditCell cell;
    Editing editing;
};
std::optional<PlaceInCriteria> leaveCriteria(RVInstance&);
void returnToCriteria(RVInstance&, const PlaceInCriteria&);

// Calls work() while the control displays its data. If the control was in query mode, it returns to this mode
// afterwards.
template <typename Work>
auto withDataShown(RVInstance& instance, Work work) {
    const std::optional<PlaceInCriteria> place = leaveCriteria(instance);
    auto result = work();
    if (place) returnToCriteria(instance, *place);
    return result;
}

}  // namespace rowvane
