#pragma once

#include <cstdint>

#include "core/types.h"

namespace rowvane {

class RVInstance;

// Work on ranges of rows. Rows begin with 1. The functions return 0, or RV_ERR_HANDLE if nothing was changed.

struct RowRange {
    int first, last;  // one beyond the end stands for the end
    int buffer;       // an RVBuffer
};

enum class RowTransfer : std::uint8_t { Move, Copy };

// Puts rows before another row of a buffer of the same or another control; one beyond the end stands for the
// end. Within one control the rows themselves move; others get new rows with equal values.
int moveRowRange(RVInstance& source, RowRange, RVInstance& target, int before, int buffer, RowTransfer);

// Takes rows out without a trace: the next update won't delete them from the database.
int discardRowRange(RVInstance&, RowRange);

// Forgets all changes: what the rows hold is what the database has. Deleted rows go. Runs after an update.
void clearOriginalValues(RVInstance&);

// The same number of columns with the same types; a moment and a day go together.
bool sameColumnTypes(const RVInstance&, const RVInstance&);

}  // namespace rowvane
