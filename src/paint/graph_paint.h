#pragma once

#include "platform/draw/canvas.h"

namespace rowvane {

class RVGraphGob;
class RVInstance;

// Paints the graph that an object shows in the evaluation row. Implemented in graph/.
void paintGraph(RVInstance&, RVGraphGob&, Canvas&, const Rect& place);

}  // namespace rowvane
