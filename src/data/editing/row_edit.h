#pragma once

#include "core/types.h"

namespace rowvane {

class RVInstance;

// Functions that insert, delete and change rows. Unless noted otherwise, row numbers start at 1, as in the C
// interface.

// Appends a new row with the initial values of the columns to a buffer.
void rvRowSetInitialValues(RVInstance&, RVBuffer);

// Inserts a new row with the initial values before another one, or appends it if `before` is 0. Returns its
// number.
int rvTableInsertRow(RVInstance&, int before, RVBuffer);

// Removes a row from its buffer; 0 is the current row. A row that exists in the database is moved to the
// delete buffer for the next update. Returns 1, or 0 for the filter buffer. Returns RV_ERR_ROW or
// RV_ERR_HANDLE if the buffer has no such row.
int rvTableDeleteRow(RVInstance&, int row, RVBuffer);

// Selects rows, or removes their selection. Rows start at 0, and `end` isn't included.
void selectRows(RVInstance&, int first, int end, bool isSelected);

// Sets the height of rows, in the units of the report, even if the height of the other rows is automatic.
// Returns 0, or RV_ERR_ROW if there are no such rows.
int setDetailHeight(RVInstance&, int first, int last, int height);

}  // namespace rowvane
