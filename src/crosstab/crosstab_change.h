#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "crosstab/crosstab_from_report.h"
#include "syntaxgen/generated_text.h"

namespace rowvane {

class RVInstance;

// The differences between the lists of a crosstab and new ones. All members are 0 if they have no expression
// in common.
struct CrosstabDifference {
    int rows = 0, columns = 0, values = 0;  // the current numbers of expressions
    bool rowsChanged = false, columnsChanged = false, valuesChanged = false;
};
// Returns nothing if one of the new lists is empty or not valid for the data source.
std::optional<CrosstabDifference> compareLists(RVInstance& crosstab, const CrosstabLists&);

// Changes all three lists, and generates the columns again. Returns false and changes nothing if a list isn't
// valid.
bool changeLists(RVInstance& crosstab, const CrosstabLists&);

// Returns a copy of the crosstab with other lists and the same rows. Returns null if the lists aren't valid,
// or if the columns are to stay and there are no rows from which they can be generated.
std::unique_ptr<RVInstance> changedCrosstab(RVInstance& crosstab, const CrosstabLists&, CrosstabColumns);

// Compares two source rows (from 0) by an expression, in the order in which they are sorted. Returns -1, 0 or
// 1.
int compareSourceRows(RVInstance& source, std::u16string_view expression, int first, int second);

}  // namespace rowvane
