#pragma once

namespace rowvane {

class RVInstance;

// These functions read and change the object that shows a column, while a control is running. Columns are
// numbered from 1. The functions return RV_ERR_COLUMN if the column doesn't exist, RV_ERR_NO_COLUMN_OBJECT if
// no object shows it, and RV_ERR_HANDLE if the value is invalid.

int columnBorder(const RVInstance&, int column);
int setColumnBorder(RVInstance&, int column, int border);

// Sets the position of the column in the tab order; 0 removes it. Returns the previous position. Returns
// RV_ERR_FAILED if no object shows the column.
int setColumnTabOrder(RVInstance&, int column, int sequence);

}  // namespace rowvane
