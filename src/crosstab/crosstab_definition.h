#pragma once

#include "crosstab/cross_table.h"
#include "crosstab/crosstab_root.h"

namespace rowvane {

class RVCrosstabGob;

CrosstabLists listsOf(const RVCrosstabGob&);

// Returns true if a column of this type can contain the values of an expression.
bool canHold(RVColumnType, const RVExprRoot& value);

// Returns true if the crosstab has columns.
bool hasLayout(const RVInstance& crosstab);

// Ensures that root.definition contains the columns from which those of the crosstab are copied. Before the
// first rows, this is a copy of the report. If it has no columns, or if they belong to other lists, a new
// layout is generated for the table. Returns false if it can't be compiled.
bool keepDefinition(RVCrosstabRV&, const CrossTable&);

// Call this after the lists have changed before the first rows were retrieved. Removes the generated objects
// if they no longer fit. Objects that the user has added remain.
void followLists(RVCrosstabRV&);

}  // namespace rowvane
