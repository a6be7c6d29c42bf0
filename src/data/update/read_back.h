#pragma once

#include <span>

#include "data/update/update_statement.h"

namespace rowvane {

class RVUpdateContext;

// Reads rows that will be deleted and inserted again, so that changes by other users aren't lost when the
// whole record is written. Columns that the DELETE compares aren't read. If this fails, stores the error in
// the context and returns false.
bool readReplaced(RVUpdateContext&, std::span<const RowToWrite>);

// Reads the written rows again, and stores the values that the database has changed: defaults, computed
// columns, rounded numbers, or results of triggers. After a rollback, the rows lose these values again.
// Doesn't read anything if the database has exactly the written values. If this fails, stores the error in
// the context and returns false.
bool readBack(RVUpdateContext&, std::span<const RowToWrite> written);

}  // namespace rowvane
