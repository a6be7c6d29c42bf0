#pragma once

#include "rowvane/rowvane.h"

// Ends the program after Ctrl+C or SIGTERM. Before that, cancels the statement that the database server is
// executing.
void endOnSignals();
void endStatementsOf(RVTransactionHandle);
// If the program is being interrupted, doesn't return. Call it before you print an error, which is probably a
// result of the interruption.
void waitForInterruption();
