#pragma once

#include "crosstab/cross_table.h"
#include "crosstab/crosstab_root.h"

namespace rowvane {

// Sees to it that there is something from which the columns can be copied: at first the report as it is
// before its first rows. One without columns, or laid out for other rows and values, is laid out anew for the
// table. False when it can't be compiled.
bool keepDefinition(RVCrosstabRV&, const CrossTable&);

}  // namespace rowvane
