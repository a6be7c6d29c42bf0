#pragma once

#include <span>
#include <vector>

#include "core/table_source.h"
#include "platform/database/database.h"

namespace rowvane {

class RVTableBlock;

// The columns of the data source that come with the rows of its statement, in order: all but computed ones
// and large values.
std::vector<int> retrievedColumns(const RVTableBlock&);

// Gives a table without columns those of a result, named after what it selects; with the names of its tables
// where it joins some.
Status takeColumns(RVTableBlock&, std::span<const DbColumn>, bool namesTables);

// Asks for the columns of a result in the forms in which the columns of the data source hold them. False when
// there are too few, or one doesn't fit.
bool matchColumns(RVTableBlock&, std::span<const int> columns, DbCursor&);

}  // namespace rowvane
