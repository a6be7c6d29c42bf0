#pragma once

#include "graph/model/graph_codes.h"
#include "platform/draw/canvas.h"

namespace rowvane {

// Draws a small graph as an example of a type.
void drawTypePicture(Canvas&, BGRGraphType, const Rect& place);

}  // namespace rowvane
