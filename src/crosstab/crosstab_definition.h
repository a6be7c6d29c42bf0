#pragma once

#include "crosstab/cross_table.h"
#include "crosstab/crosstab_root.h"

namespace rowvane {

class RVCrosstabGob;

CrosstabLists listsOf(const RVCrosstabGob&);

// Whether a column of this type takes the values of an expression.
bool canHold(RVColumnType, const RVExprRoot& value);

// Whether columns for one set of lists can be copied from a layout for the other: the same rows and values,
// and as many headers.
bool sharesLayout(const CrosstabLists&, const CrosstabLists&);

// Sees to it that there is something from which the columns can be copied: at first the report as it is
// before its first rows. One without columns, or laid out for other rows and values, is laid out anew for the
// table. False when it can't be compiled.
bool keepDefinition(RVCrosstabRV&, const CrossTable&);

}  // namespace rowvane
