#pragma once

#include <memory>
#include <optional>
#include <string_view>

#include "crosstab/crosstab_from_report.h"
#include "syntaxgen/generated_text.h"

namespace rowvane {

class RVInstance;

// How new lists differ from those that a crosstab has. Everything is 0 when they share nothing.
struct CrosstabDifference {
    int rows = 0, columns = 0, values = 0;  // that it has now
    bool rowsChanged = false, columnsChanged = false, valuesChanged = false;
};
// Nothing when a list is empty or doesn't fit the data source.
std::optional<CrosstabDifference> compareLists(RVInstance& crosstab, const CrosstabLists&);

// All three at once; its columns follow. False when a list doesn't fit, and the crosstab stays as it is.
bool changeLists(RVInstance& crosstab, const CrosstabLists&);

// Another crosstab with these lists and the same rows. Null when they don't fit or there are no rows for the
// columns that are to stay.
std::unique_ptr<RVInstance> changedCrosstab(RVInstance& crosstab, const CrosstabLists&, CrosstabColumns);

// In which order two source rows (from 0) come by an expression: -1, 0 or 1.
int compareSourceRows(RVInstance& source, std::u16string_view expression, int first, int second);

}  // namespace rowvane
