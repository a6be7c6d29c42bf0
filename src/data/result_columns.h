#pragma once

#include <span>
#include <vector>

#include "core/table_source.h"
#include "platform/database.h"

namespace rowvane {

class RVTableBlock;

// The columns of the data source that come with the rows of its statement, in order: all but computed ones
// and large values.
std::vector<int> retrievedColumns(const RVTableBlock&);

// Asks for the columns of a result in the forms in which the columns of the data source hold them. False when
// there are too few, or one doesn't fit.
bool matchColumns(RVTableBlock&, std::span<const int> columns, DbCursor&);

}  // namespace rowvane
