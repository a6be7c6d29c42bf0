#pragma once

namespace rowvane {

class RVInstance;

// How the object that shows a column looks and is reached, as hosts change it while a control runs. Columns
// count from 1. Answers below 0 are those of the interface: -2 no such column, -4 nothing shows it, -5 a
// value that makes no sense.

int columnBorder(const RVInstance&, int column);
int setColumnBorder(RVInstance&, int column, int border);

// Its place when people go from cell to cell with the tab key; 0: they never reach it. The place before.
int setColumnTabOrder(RVInstance&, int column, int sequence);

}  // namespace rowvane
