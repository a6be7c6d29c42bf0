#pragma once

#include "rowvane/types.h"

// Handles RV_EVENT_GRAPH_MADE: selects colors that are easy to distinguish and readable on white paper.
void colorNewGraph(RVHandle report);
