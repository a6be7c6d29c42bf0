#pragma once

#include "core/definition/syntax_context.h"
#include "core/rows/row_set.h"

namespace rowvane {

// Rows that a definition brings along: "data(1,"a", null "b", 2026-12-22 null)", behind the parenthesis.
bool readStoredRows(RVSyntaxContext&);
// The rows of such a set, in the order in which they are shown, as such a statement.
void writeStoredRows(RVDescribeContext&, const RowSet&);
// Those that the definition brings along, whatever its control shows by now. Empty without any.
std::u16string definitionRows(RVInstance&);

}  // namespace rowvane
