#pragma once

namespace rowvane {

class RVInstance;
struct CrossTable;

// Font, colours, border, alignment, format, edit style and code table of columns that are made anew.

// Rows and values whose expressions are still there look as before, wherever they stand.
void keepLooks(const RVInstance& former, RVInstance& definition);

// Each looks like the column of the report that its expression names. The table was made of the same columns.
void takeLooks(const RVInstance& report, const CrossTable&, RVInstance& definition);

}  // namespace rowvane
