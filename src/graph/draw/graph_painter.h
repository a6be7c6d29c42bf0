#pragma once

#include "graph/draw/part_painter.h"

namespace rowvane {

// Makes the picture of a graph: finds the scales, divides the rectangle, then puts down legend, axes, data
// and texts.
class GraphPainter {
 public:
    // The device tells how wide texts are.
    GraphPainter(BGRGraph& graph, const Canvas& device) : sheet_(graph, device) {}

    GraphPicture paint();

 private:
    GraphSheet sheet_;
};

}  // namespace rowvane
