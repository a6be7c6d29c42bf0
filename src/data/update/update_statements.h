#pragma once

#include "data/update/update_context.h"

namespace rowvane {

struct RVUpdateMethod;

// Writes the context's row to the database: through the procedure that the definition names for it, or by a
// generated statement. False leaves the reason in the context.
bool rvUpdateWriteRow(RVUpdateContext&);

// Puts the generated statement for the row into the context. False when a value can't be written; an empty
// text when there is nothing to send.
bool buildStatement(RVUpdateContext&);

// " WHERE " with what the row is found by.
bool rvUpdateWriteWhere(RVUpdateContext&);

// The values of the row are on their way: what is changed from now on is a new change.
void markSaved(RVUpdateContext&);

// Calls a procedure with values of the row, and takes its answers into the row.
Sent rvProcCallMethod(RVUpdateContext&, const RVUpdateMethod&, std::int64_t& touched);

}  // namespace rowvane
