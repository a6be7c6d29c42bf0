#pragma once

#include <memory>

namespace rowvane {

class RVCrosstabRV;
class RVInstance;

// A report with the columns that the lists of a crosstab name: that of its source rows or, before the first
// retrieve, one without rows for what its select would return. Null when no database can tell.
RVInstance* sourceColumns(RVCrosstabRV&);

// A report that holds nothing but the columns and rows that came from a database.
std::unique_ptr<RVInstance> copyOfRows(const RVInstance&);

}  // namespace rowvane
