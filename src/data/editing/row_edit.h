#pragma once

#include "core/types.h"

namespace rowvane {

class RVInstance;

// Inserting and deleting rows. Row numbers count from 1, as hosts give them.

// A new row at the end of a buffer, with the initial values of the columns.
void rvRowSetInitialValues(RVInstance&, RVBuffer);

// The same before another row, or at the end for 0; returns its number.
int rvTableInsertRow(RVInstance&, int before, RVBuffer);

// Takes a row out of its buffer. One that the database knows waits in the delete buffer for the next update.
// 0 for the current row; 1 done, -1 no such row, -5 not from this buffer.
int rvTableDeleteRow(RVInstance&, int row, RVBuffer);

// Marks rows as selected, or takes the marks away. Rows from 0, the end not included.
void selectRows(RVInstance&, int first, int end, bool isSelected);

// Gives rows a height of their own, in the units of the report, also where the others size themselves. 0
// done, -1 no such rows.
int setDetailHeight(RVInstance&, int first, int last, int height);

}  // namespace rowvane
