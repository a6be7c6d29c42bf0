#pragma once

namespace rowvane {

class RVInstance;

// The cell in which the user types. Rows from 0, columns from 1.

// Goes to a cell: for column 0 to the first in the row that the tab key reaches, or to the row alone when
// there is none; for row -1 nowhere. False when the owner wants to stay in the row. What was typed and not
// accepted is lost.
bool rvSetEditCell(RVInstance&, int row, int column = 0);

// Goes to another row in the same column. False when the owner wants to stay.
bool rvSetCurrentRow(RVInstance&, int row);

// The current row has another number, or is gone for -1; nobody is asked or told.
void renumberCurrentRow(RVInstance&, int row);

// A column that the user can go into: this one, or for 0 the first that the tab key reaches. 0 when there is
// none. Where a detail band shows several rows, each has cells of its own. Implemented in column/.
int enterableColumn(const RVInstance&, int column, int rowInDetail);
// The column in which the user goes on in the current row when some may be hidden or protected by now: the
// same one, if it can be. Implemented in column/.
int columnStillOpen(RVInstance&);

}  // namespace rowvane
