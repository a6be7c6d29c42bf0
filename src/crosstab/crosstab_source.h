#pragma once

#include <memory>

namespace rowvane {

class RVCrosstabRV;
class RVInstance;

// Returns a report with the columns to which the lists of a crosstab can refer. These are the source rows, or
// before the first retrieve, the columns that its select would return. Returns null if there is no database
// that can describe them.
RVInstance* sourceColumns(RVCrosstabRV&);

// Returns a report that only contains the retrieved columns and rows of another one.
std::unique_ptr<RVInstance> copyOfRows(const RVInstance&);

}  // namespace rowvane
