#pragma once

#include "crosstab/cross_table.h"
#include "crosstab/crosstab_root.h"

namespace rowvane {

class RVCrosstabGob;

CrosstabLists listsOf(const RVCrosstabGob&);

// Whether a column of this type takes the values of an expression.
bool canHold(RVColumnType, const RVExprRoot& value);

// Whether there are columns, laid out for some lists.
bool hasLayout(const RVInstance& crosstab);

// Sees to it that there is something from which the columns can be copied: at first the report as it is
// before its first rows. One without columns, or laid out for other rows and values, is laid out anew for the
// table. False when it can't be compiled.
bool keepDefinition(RVCrosstabRV&, const CrossTable&);

// The lists changed before there were rows. A layout that doesn't fit them any more goes; what people put
// beside it stays.
void followLists(RVCrosstabRV&);

}  // namespace rowvane
