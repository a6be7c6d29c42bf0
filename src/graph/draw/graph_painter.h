#pragma once

#include "graph/draw/part_painter.h"

namespace rowvane {

// Draws a graph: computes the scales, divides the area, and adds legend, axes, data and texts to a picture.
class GraphPainter {
 public:
    // `device` provides the resolution and the widths of texts.
    GraphPainter(BGRGraph& graph, const Canvas& device) : sheet_(graph, device) {}

    GraphPicture paint();

 private:
    GraphSheet sheet_;
};

}  // namespace rowvane
