#pragma once

#include "crosstab/cross_table.h"
#include "crosstab/crosstab_root.h"

namespace rowvane {

// Generates the columns and objects of a crosstab. Those for row values are copied from the definition once,
// and those for values once for each group. Does nothing if the crosstab has these columns already. If the
// table is empty, generates `withoutRows`, unless this is empty, too. Returns false if the definition has
// other row values or values.
bool makeGeneratedColumns(RVCrosstabRV&, const CrossTable&, std::vector<RVCrosstabRV::Headers> withoutRows);

}  // namespace rowvane
