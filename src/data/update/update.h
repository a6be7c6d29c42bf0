#pragma once

#include "rowvane/codes.h"

namespace rowvane {

class RVInstance;
class RVRowRecord;
class RVTableBlock;

// What the rows remember of their changes after they were written.
enum class UpdateFlags : bool { Reset, Keep };
// Whether the text in the editor counts as entered.
enum class TypedText : bool { Accept, Leave };

// Writes all changes to the database: deleted rows first, then new and changed ones in their order. With a
// connection of the control's own all of them or none; on the host's, the host ends the transaction. 0 when
// done; after a failure the rows are as before.
int rvUpdateRun(RVInstance&, UpdateFlags = UpdateFlags::Reset, TypedText = TypedText::Accept);

// Whether a key column holds another value than the one by which the database knows the row.
bool isKeyChanged(const RVTableBlock&, const RVRowRecord&);

// Reads a row of the primary buffer (from 1) again, by the key with which it was retrieved. Returns 1, or
// RV_ERR_FAILED; the row is unchanged then.
int reselectRow(RVInstance&, int row);

}  // namespace rowvane
