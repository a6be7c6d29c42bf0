#pragma once

#include <vector>

#include "generated/generated_look.h"
#include "generated/generated_report.h"

// The title above a table or form, and the footer with the date and the page number. They look the same in
// all styles.

// Replaces the title and footer that the library has generated.
void placePageParts(GeneratedReport&);
// Breaks a long title into lines, and positions the footer. In a grid, the footer is below a column.
void fitPageParts(GeneratedReport&, ShownOn);
// Removes the footer of a grid. On the screen, it would look like one of the rows.
void removeFooterOfGrid(GeneratedReport&);
