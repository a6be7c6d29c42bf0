#pragma once

#include "rowvane/codes.h"

namespace rowvane {

class RVInstance;
class RVRowRecord;
class RVTableBlock;

// Specifies whether the rows stay marked as changed after they have been written.
enum class UpdateFlags : bool { Reset, Keep };
// Specifies whether pending edits are accepted first.
enum class TypedText : bool { Accept, Leave };

// Writes all changes to the database: first deleted rows, then new and changed ones in their order. If one of
// them can't be written, all are undone. If the control has opened the connection itself, it commits the
// changes. Otherwise, the host program ends the transaction. Returns 0 if it succeeds.
int rvUpdateRun(RVInstance&, UpdateFlags = UpdateFlags::Reset, TypedText = TypedText::Accept);

// Returns whether a key column has another value than in the database.
bool isKeyChanged(const RVTableBlock&, const RVRowRecord&);

// Reads a row of the primary buffer (from 1) again, by the key with which it was retrieved. Returns 1.
// Returns RV_ERR_FAILED if this isn't possible, and then doesn't change the row.
int reselectRow(RVInstance&, int row);

}  // namespace rowvane
