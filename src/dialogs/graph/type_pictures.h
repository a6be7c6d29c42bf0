#pragma once

#include "graph/model/graph_codes.h"
#include "platform/draw/canvas.h"

namespace rowvane {

// Draws a small graph that shows what a type looks like.
void drawTypePicture(Canvas&, BGRGraphType, const Rect& place);

}  // namespace rowvane
