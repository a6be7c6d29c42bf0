#pragma once

#include <array>
#include <optional>

#include "graph/draw/graph_picture.h"
#include "graph/model/graph.h"

namespace rowvane {

// What people mean who point at a graph: the topmost shape there, else the axis beside which they point. None
// when there is nothing.
GraphElement elementAt(BGRGraph&, const GraphPicture&, PathPoint);

// The corners around a title, a label, the legend or the ticks of an axis, to mark them. None for what isn't
// there and for elements without a place of their own.
using GraphOutline = std::array<PathPoint, 4>;
std::optional<GraphOutline> outlineOf(BGRGraph&, const GraphPicture&, BGRElementKind);
bool contains(const GraphOutline&, PathPoint);

}  // namespace rowvane
