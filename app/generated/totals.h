#pragma once

class GeneratedReport;

// Writes "Total" and "Grand Total" in the first column of the rows that add up groups.
void nameTotals(GeneratedReport&);
// Destroys totals that make no sense, such as those of customer numbers. A row without totals disappears.
void dropTotals(GeneratedReport&);
