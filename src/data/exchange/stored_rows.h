#pragma once

#include "core/definition/syntax_context.h"

namespace rowvane {

// Rows that a definition brings along: "data(1,"a", null "b", 2026-12-22 null)", behind the parenthesis.
bool readStoredRows(RVSyntaxContext&);
// The rows that are shown, as such a statement.
void writeStoredRows(RVDescribeContext&);

}  // namespace rowvane
