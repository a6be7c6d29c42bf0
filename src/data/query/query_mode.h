#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/instance.h"
#include "data/editing/current_cell.h"

namespace rowvane {

class RVTableBlock;

// A control that looks for something shows rows of empty cells in place of its data: a criterion typed into a
// cell narrows down what the next retrieve brings. Cells of one row go together, rows are alternatives. The
// criteria stay when the data comes back.

// Whether the control can turn between its data and the criteria: its rows have to come from one plain
// select.
bool canChangeQueryMode(const RVInstance&);

// Turns from the data to the criteria or back, and goes to the first cell. False when it can't, or when
// people have to stay with what they typed: a search without it would find too much.
bool rvQueryModeToggle(RVInstance&);

// Adds a row on top in which the user says how to sort, or takes it away. Shows the criteria.
bool rvQuerySortToggle(RVInstance&);

// Empties all criteria; the sort row goes.
void rvQueryClear(RVInstance&);

// Takes what the user looked for into another data source, by the names of its columns.
void rvQueryCriteriaRebuild(RVInstance&, const RVTableBlock& before);

// The rows that hold criteria, from 0: all but the sort row.
struct CriteriaRows {
    int first, end;
};
CriteriaRows criteriaRows(const RVInstance&);

// What people typed, a line for each row with tabs between the columns; empty when it is nothing. And the way
// back, which leaves out what has no cell.
std::u16string criteriaText(const RVInstance&);
void setCriteriaText(RVInstance&, std::u16string_view text);

// The same cell by cell, for RVTableBlock::searched.
std::vector<std::u16string> criteriaCells(const RVInstance&);
// Whether people look for something else than when the rows were retrieved.
bool hasOtherCriteria(const RVInstance&);

// For withDataShown: from the criteria to the data, if there is need to; and back to where people were, with
// what they are typing there.
struct PlaceInCriteria {
    RowReference row;
    EditCell cell;
    Editing editing;
};
std::optional<PlaceInCriteria> leaveCriteria(RVInstance&);
void returnToCriteria(RVInstance&, const PlaceInCriteria&);

// Runs work that needs the data in its place, and shows again what the control showed before.
template <typename Work>
auto withDataShown(RVInstance& instance, Work work) {
    const std::optional<PlaceInCriteria> place = leaveCriteria(instance);
    auto result = work();
    if (place) returnToCriteria(instance, *place);
    return result;
}

}  // namespace rowvane
