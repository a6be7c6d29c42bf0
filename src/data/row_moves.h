#pragma once

#include <cstdint>

#include "core/types.h"

namespace rowvane {

class RVInstance;

// Functions that work on ranges of rows. Row numbers start at 1.

struct RowRange {
    int first, last;  // `last` may exceed the number of rows
    int buffer;       // an RVBuffer
};

enum class RowTransfer : std::uint8_t { Move, Copy };

// Moves or copies rows to a buffer of the same or another control. They are inserted before row `before`, or
// appended if there is no such row. A move within the same set of rows keeps the rows themselves. Otherwise,
// new rows with equal values are created.
//
// Returns 0, RV_ERR_HANDLE if an argument is invalid or a pending edit was refused, or RV_ERR_FAILED if
// documents of the rows can't be read.
int moveRowRange(RVInstance& source, RowRange, RVInstance& target, int before, int buffer, RowTransfer);

// Removes rows without marking them as deleted: the next update doesn't delete them from the database.
// Returns 0, or RV_ERR_HANDLE if the range is invalid.
int discardRowRange(RVInstance&, RowRange);

// Marks all values as saved, as after an update, and removes the deleted rows.
void clearOriginalValues(RVInstance&);

// Returns whether both have the same number of columns with the same types. Date and DateTime are treated as
// the same type.
bool sameColumnTypes(const RVInstance&, const RVInstance&);

}  // namespace rowvane
