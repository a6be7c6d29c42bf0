#pragma once

#include "crosstab/cross_table.h"
#include "crosstab/crosstab_root.h"

namespace rowvane {

// Gives a crosstab the columns and objects for these groups: those of its definition for the row values once,
// those for the values once for each group. Nothing changes when it has them already. False when the
// definition holds other values.
bool makeGeneratedColumns(RVCrosstabRV&, const CrossTable&);

}  // namespace rowvane
