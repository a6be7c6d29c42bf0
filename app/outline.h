#pragma once

#include <iosfwd>

#include "rowvane/rowvane.h"

// Prints the bands of a definition, and below each what stands in it: kind, name, place, and what it shows.
void printOutline(RVHandle control, std::ostream&);
