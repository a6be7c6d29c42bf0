#pragma once

#include <array>
#include <optional>

#include "graph/draw/graph_picture.h"
#include "graph/model/graph.h"

namespace rowvane {

// Returns the element at a point: that of the topmost shape, or else the axis whose labels are in this area.
// Its kind is `None` if there is neither.
GraphElement elementAt(BGRGraph&, const GraphPicture&, PathPoint);

// Returns the corners of the area of a title, a label, the legend, or the labels of an axis, to mark it as
// selected. Returns nothing for other elements and for those that the graph doesn't show.
using GraphOutline = std::array<PathPoint, 4>;
std::optional<GraphOutline> outlineOf(BGRGraph&, const GraphPicture&, BGRElementKind);
bool contains(const GraphOutline&, PathPoint);

}  // namespace rowvane
