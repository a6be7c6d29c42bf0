#pragma once

#include "data/update/update_context.h"

namespace rowvane {

struct RVUpdateMethod;

// Writes the row of the context to the database, by the procedure that the definition specifies for it or by
// a generated statement. If this fails, stores the error in the context and returns false.
bool rvUpdateWriteRow(RVUpdateContext&);

// Generates the statement for the row, and stores it in the context. The text is empty if there is nothing to
// write. Returns false if a value can't be written.
bool buildStatement(RVUpdateContext&);

// Appends " WHERE " and the conditions by which the row is found.
bool rvUpdateWriteWhere(RVUpdateContext&);

// Marks the row as saved when its values have been bound. A later change is then a new change.
void markSaved(RVUpdateContext&);

// Calls a procedure with values of the row, and stores the values that it returns in the row.
Sent rvProcCallMethod(RVUpdateContext&, const RVUpdateMethod&, std::int64_t& touched);

}  // namespace rowvane
