#include "graph/draw/hit_test.h"

namespace rowvane {

namespace {

using Place = BGRLayoutRegion;
using Outline = GraphOutline;

Outline outlineOf(const Rect& box) {
    const double left = box.left, top = box.top, right = box.right, bottom = box.bottom;
    return {{{left, top}, {right, top}, {right, bottom}, {left, bottom}}};
}

// Returns the area beside an axis that contains the labels of its ticks. In 3D, it follows the edge of the
// rotated plot.
Outline tickBand(const BGRGraph& graph, const GraphPicture& picture, Place which) {
    const BGRLayout::Region &band = picture.layout[which], &plot = picture.layout[Place::Plot];
    if (!graph.is3D) return outlineOf(band.rect());
    const bool isBelow = graph.elevation < 0;
    const bool isLeft = graph.rotation > 0;
    const double floor = isBelow ? plot.y : plot.bottom(), wall = isLeft ? plot.right() : plot.x;
    const double free = isLeft ? plot.x : plot.right();
    PathPoint a, b;
    double x = 0, y = 0;  // the extent of the area away from the axis
    if (which == Place::HorizontalTicks) {
        a = picture.view.project(plot.x, floor, 0);
        b = picture.view.project(plot.right(), floor, 0);
        y = isBelow ? -band.height : band.height;
    } else if (which == Place::VerticalTicks) {
        a = picture.view.project(wall, plot.y, 0);
        b = picture.view.project(wall, plot.bottom(), 0);
        x = isLeft ? band.width : -band.width;
    } else {
        a = picture.view.project(free, floor, 0);
        b = picture.view.project(free, floor, picture.layout[Place::HorizontalTicks].width * graph.depth);
        x = isLeft ? -band.width : band.width;
    }
    return {{a, b, {b.x + x, b.y + y}, {a.x + x, a.y + y}}};
}

Place tickRegion(BGRGraph& graph, BGRElementKind kind) {
    if (kind == BGRElementKind::SeriesAxis) return Place::SeriesTicks;
    return graph.horizontalAxis().elementKind() == kind ? Place::HorizontalTicks : Place::VerticalTicks;
}

}  // namespace

bool contains(const GraphOutline& outline, PathPoint point) {
    bool isInside = false;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const PathPoint &a = outline[i], &b = outline[(i + 1) % outline.size()];
        if ((a.y <= point.y) != (b.y <= point.y) &&
            point.x < a.x + (point.y - a.y) * (b.x - a.x) / (b.y - a.y))
            isInside = !isInside;
    }
    return isInside;
}

GraphElement elementAt(BGRGraph& graph, const GraphPicture& picture, PathPoint point) {
    if (const GraphElement* element = picture.elementAt(point)) return *element;
    if (graph.baseType() == BGRBaseType::Pie) return {};
    for (BGRAxis* axis : {&graph.horizontalAxis(), &graph.verticalAxis(), &graph.seriesAxis()}) {
        const BGRElementKind kind = axis->elementKind();
        if (kind == BGRElementKind::SeriesAxis && !graph.is3D) continue;
        if (contains(tickBand(graph, picture, tickRegion(graph, kind)), point)) return {kind, kind};
    }
    return {};
}

std::optional<Outline> outlineOf(BGRGraph& graph, const GraphPicture& picture, BGRElementKind kind) {
    switch (kind) {
        case BGRElementKind::Title:
            return outlineOf(picture.layout[Place::Title].rect());
        case BGRElementKind::Legend:
            return outlineOf(picture.layout[Place::Legend].rect());
        case BGRElementKind::SeriesLabel:
        case BGRElementKind::CategoryLabel:
        case BGRElementKind::ValueLabel: {
            const std::optional<Rect> box = picture.textBox(kind);
            return box ? std::optional(outlineOf(*box)) : std::nullopt;
        }
        case BGRElementKind::SeriesAxis:
            if (!graph.is3D) return std::nullopt;
            [[fallthrough]];
        case BGRElementKind::CategoryAxis:
        case BGRElementKind::ValueAxis:
            return tickBand(graph, picture, tickRegion(graph, kind));
        default:
            return std::nullopt;
    }
}

}  // namespace rowvane
