#pragma once

#include "core/definition/syntax_context.h"
#include "core/rows/row_set.h"

namespace rowvane {

// Reads the rows that a definition contains: data(1,"a", null "b", 2026-12-22 null). Begins after the opening
// parenthesis.
bool readStoredRows(RVSyntaxContext&);
// Writes the visible rows of a set as a statement that readStoredRows() can read.
void writeStoredRows(RVDescribeContext&, const RowSet&);
// Returns the rows that the definition contains, even if the control now shows others. Returns an empty
// string if there are none.
std::u16string definitionRows(RVInstance&);

}  // namespace rowvane
