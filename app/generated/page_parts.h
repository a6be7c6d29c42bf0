#pragma once

#include <vector>

#include "generated/generated_look.h"
#include "generated/generated_report.h"

// The title above a table or form, and the footer with the date and the page number. All styles have the
// same.

// Replaces those that the library writes.
void placePageParts(GeneratedReport&);
// Breaks a long title into lines, and finds room for the footer. In a grid, that is below a column.
void fitPageParts(GeneratedReport&, ShownOn);
// On the screen, the footer of a grid would look like one of its rows.
void removeFooterOfGrid(GeneratedReport&);
