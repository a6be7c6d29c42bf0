#pragma once

#include <iosfwd>

#include "rowvane/rowvane.h"

// Prints the bands of a definition. Below each band, prints its objects with their kind, name, position and
// content.
void printOutline(RVHandle control, std::ostream&);
