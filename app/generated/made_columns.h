#pragma once

class GeneratedReport;

// The columns of a crosstab are made anew after its definition whenever rows come.

// Shows those of today in place of the definition. False where there are none or the definition has them
// itself.
bool showMadeColumns(GeneratedReport&);
// Shows the definition again, which gets the look of its columns. As wide as the widest is each that will be
// made.
void keepLookOfColumns(GeneratedReport&);
