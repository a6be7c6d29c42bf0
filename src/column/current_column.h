#pragma once

#include "data/editing/current_cell.h"

namespace rowvane {

class RVColumnGob;

// The object of currentCell(). Null when there is only a row.
RVColumnGob* currentColumnObject(const RVInstance&);

}  // namespace rowvane
