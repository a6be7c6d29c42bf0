#pragma once

#include "rowvane/types.h"

// For the event that tells of a new graph: gives it colours that can be told apart and read on white paper.
void colorNewGraph(RVHandle report);
