#pragma once

class GeneratedReport;

// When a crosstab retrieves rows, it generates its columns from the definition.

// Switches from the definition to the generated columns, so that they can be changed. Returns false if the
// report isn't a crosstab with generated columns.
bool showGeneratedColumns(GeneratedReport&);
// Gives all columns that were generated from the same column the width of the widest one. The definition has
// only one width for them.
void equalizeGeneratedColumns(GeneratedReport&);
// Copies the appearance of the generated columns to the definition, and switches back to it. Each column
// becomes as wide as the widest one that was generated from it.
void copyColumnsToDefinition(GeneratedReport&);
