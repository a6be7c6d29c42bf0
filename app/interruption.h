#pragma once

#include "rowvane/rowvane.h"

// Ctrl+C and its like: they end the program, and before that the statement that a server works on for it.
void endOnSignals();
void endStatementsOf(RVTransactionHandle);
// Returns only while nobody ends the program: what fails then is no news.
void waitForInterruption();
