#include <algorithm>
#include <cmath>

#include "graph/draw/graph_painter.h"

namespace rowvane {

double GraphPainter::plotDepth() const {
    const double base = graph_.baseType() == BGRBaseType::Pie ? 2 * pieRadius(picture_.layout.plotSize / 2.0)
                                                              : region(Region::HorizontalTicks).width;
    return std::max(1.0, std::round(base * graph_.depth));
}

void GraphPainter::makeView() {
    if (!graph_.is3D) return;
    const BGRLayout::Region& chart = region(Region::Chart);
    picture_.view = BGRViewTransform({.width = double(chart.width),
                                      .height = double(chart.height),
                                      .depth = plotDepth(),
                                      .center = picture_.layout.plotCenter,
                                      .elevation = graph_.elevation,
                                      .rotation = graph_.rotation,
                                      .perspective = graph_.perspective,
                                      .fitsPlot = graph_.baseType() != BGRBaseType::Pie});
}

GraphPainter::Rows GraphPainter::seriesRows() const {
    const int series = std::max(graph_.seriesCount(), 1);
    const double depth = plotDepth(), body = depth / ((series + 1) * graph_.gap + series);
    return {body, (graph_.gap + 1) * body, graph_.gap * body};
}

// --- Faces

Brush GraphPainter::lightBrushOf(const BGRAttributes& attributes) const {
    Brush brush = brushOf(attributes);
    if (brush.style == Brush::Style::Solid) brush.color = mixed(brush.color, 0xFFFFFF, 0.35);
    return brush;
}

Brush GraphPainter::topBrushOf(const BGRAttributes& attributes, const Brush& lit, PathPoint from,
                               PathPoint to) const {
    const Brush shade = shadeBrushOf(attributes);
    const double fall = (to.y - from.y) / std::max(std::abs(to.x - from.x), 1.0);
    constexpr double steep = 0.5;
    if (lit.style != Brush::Style::Solid) return fall > 0 ? shade : lit;
    return {.color = mixed(lit.color, shade.color, std::clamp(fall / steep, 0.0, 1.0))};
}

bool GraphPainter::addBodyFace(const Element& element, const std::vector<SpacePoint>& corners,
                               const Brush& brush) {
    std::vector<PathPoint> outline;
    for (const SpacePoint& corner : corners) outline.push_back(at(corner.x, corner.y, corner.z));
    double area = 0;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const PathPoint &a = outline[i], &b = outline[(i + 1) % outline.size()];
        area += a.x * b.y - b.x * a.y;
    }
    if (area <= 0) return false;
    addFace(Layer::Bodies, element, outline, brush);
    return true;
}

void GraphPainter::addBox(const Element& element, const BGRAttributes& attributes, PathPoint corner,
                          PathPoint opposite, double z, double depth) {
    const double l = std::min(corner.x, opposite.x), r = std::max(corner.x, opposite.x);
    const double t = std::min(corner.y, opposite.y), b = std::max(corner.y, opposite.y), back = z + depth;
    const Brush front = brushOf(attributes), shade = shadeBrushOf(attributes),
                light = lightBrushOf(attributes);
    addBodyFace(element, {{l, t, back}, {r, t, back}, {r, t, z}, {l, t, z}}, light);
    addBodyFace(element, {{l, b, z}, {r, b, z}, {r, b, back}, {l, b, back}}, shade);
    addBodyFace(element, {{r, t, z}, {r, t, back}, {r, b, back}, {r, b, z}}, shade);
    addBodyFace(element, {{l, t, back}, {l, t, z}, {l, b, z}, {l, b, back}}, shade);
    addBodyFace(element, {{l, t, z}, {r, t, z}, {r, b, z}, {l, b, z}}, front);
}

void GraphPainter::addRim(const Element& element, const std::vector<SpacePoint>& face, double depth,
                          const Brush& brush) {
    const std::size_t count = face.size();
    const auto sees = [&](std::size_t i) {
        const SpacePoint &a = face[i % count], &b = face[(i + 1) % count];
        const PathPoint p = at(a.x, a.y, a.z), q = at(b.x, b.y, b.z), r = at(a.x, a.y, a.z + depth);
        return (r.x - p.x) * (q.y - p.y) - (r.y - p.y) * (q.x - p.x) > 0;
    };
    // Begin where a stretch begins, so that none is cut in two.
    std::size_t start = 0;
    while (start < count && !(sees(start) && !sees(start + count - 1))) ++start;
    if (start == count) return;
    for (std::size_t i = 0; i < count;) {
        if (!sees(start + i)) {
            ++i;
            continue;
        }
        std::vector<PathPoint> outline, lower;
        for (;; ++i) {
            const SpacePoint& corner = face[(start + i) % count];
            outline.push_back(at(corner.x, corner.y, corner.z));
            lower.push_back(at(corner.x, corner.y, corner.z + depth));
            if (i == count || !sees(start + i)) break;
        }
        outline.insert(outline.end(), lower.rbegin(), lower.rend());
        addFace(Layer::Bodies, element, outline, brush);
    }
}

// --- Walls and the axis into the depth

void GraphPainter::paintWalls() {
    const BGRLayout::Region& plot = region(Region::Plot);
    const double depth = plotDepth(), left = plot.x, right = plot.right(), top = plot.y,
                 bottom = plot.bottom();
    const double floor = isSeenFromBelow() ? top : bottom, side = isSeenFromLeft() ? right : left;
    const auto wall = [&](const BGRAxis& axis, std::initializer_list<SpacePoint> corners) {
        if (!isDrawn(axis.primaryLine) || !isDrawn(axis.frame)) return;
        GraphShape shape;
        for (const SpacePoint& corner : corners) {
            const PathPoint place = at(corner.x, corner.y, corner.z);
            &corner == corners.begin() ? shape.path.moveTo(place.x, place.y)
                                       : shape.path.lineTo(place.x, place.y);
        }
        shape.path.close();
        const Color foreground = rgbOf(resolveColor(graph_.attributes.foreground));
        shape.outline = strokeOf(axis.frame, mixed(background(), foreground, 0.3), 1);
        if (axis.shadesBackEdge) {
            const RVColor shade = resolveColor(graph_.attributes.shade);
            const bool isChosen = shade != BGRAttributes().shade;
            shape.inside = {.color = isChosen ? rgbOf(shade) : mixed(background(), rgbOf(shade), 0.2)};
        }
        picture_.add(Layer::Ground, std::move(shape));
    };
    wall(graph_.seriesAxis(),
         {{left, top, depth}, {right, top, depth}, {right, bottom, depth}, {left, bottom, depth}});
    wall(graph_.horizontalAxis(),
         {{left, floor, depth}, {right, floor, depth}, {right, floor, 0}, {left, floor, 0}});
    wall(graph_.verticalAxis(),
         {{side, top, 0}, {side, top, depth}, {side, bottom, depth}, {side, bottom, 0}});
}

void GraphPainter::paintSeriesAxis() {
    BGRAxis& axis = graph_.seriesAxis();
    if (!isDrawn(axis.primaryLine)) return;
    const BGRLayout::Region& plot = region(Region::Plot);
    const double depth = plotDepth(), floor = isSeenFromBelow() ? plot.y : plot.bottom();
    // The labels stand beside the free edge of the floor.
    const bool isLeft = isSeenFromLeft();
    const double edge = isLeft ? plot.x : plot.right(), wall = isLeft ? plot.right() : plot.x;
    addAxisLine(axis, axis.primaryLine, {edge, floor}, 0, {edge, floor}, depth, Layer::Ground, 0.55);
    const int count = graph_.seriesCount();
    const Rows rows = seriesRows();
    const int every = std::max(axis.labelEvery, 1);
    for (int number = 1; number <= count; ++number) {
        const double z = rows.front(number) + rows.body / 2;
        if (isDrawn(axis.majorGrid)) {
            addAxisLine(axis, axis.majorGrid, {edge, floor}, z, {wall, floor}, z, Layer::Ground, 0.16);
            addAxisLine(axis, axis.majorGrid, {wall, double(plot.y)}, z, {wall, double(plot.bottom())}, z,
                        Layer::Ground, 0.16);
        }
        if ((number - 1) % every != 0) continue;
        const double length = axis.majorTick == BGRTickStyle::None ? 0 : axis.majorTickLength;
        addAxisLine(axis, lineWord(BGRLineStyle::Solid), {edge, floor}, z,
                    {edge + (isLeft ? -length : length), floor}, z, Layer::Ground, 0.55);
        texts_.setSeries(number);
        Label text = label(BGRTextKind::SeriesText);
        const int gap = tickBandExtra(axis);
        const PathPoint anchor = at(edge, floor, z);
        fitLines(text,
                 std::max(0, static_cast<int>(isLeft ? anchor.x : graph_.width() - anchor.x) - 2 * gap));
        const double left = isLeft ? anchor.x - gap - text.size.width : anchor.x + gap;
        addLabel({Kind::Series, axis.elementKind(), number}, text,
                 {static_cast<int>(std::lround(left)),
                  static_cast<int>(std::lround(anchor.y - text.size.height / 2.0))});
    }
}

// --- Data

void GraphPainter::paintBars3D() {
    const BGRLayout::Region& plot = region(Region::Plot);
    const bool isBar = graph_.baseType() == BGRBaseType::Bar;
    const double width = barWidth(isBar ? plot.height : plot.width), foot = basePosition();
    const Rows rows = seriesRows();
    // What is nearer comes later.
    const bool isReversed = isBar ? isSeenFromBelow() : isSeenFromLeft();
    for (int number = graph_.seriesCount(); number >= 1; --number) {
        const BGRSeries& series = *graph_.series(number);
        if (series.isOverlay) continue;
        for (int i = 1; i <= series.pointCount(); ++i) {
            const int point = isReversed ? series.pointCount() + 1 - i : i;
            const BGRItem& item = *series.point(point);
            if (item.isNull()) continue;
            const double middle = categoryPosition(point), end = valuePosition(item.value);
            const PathPoint corner =
                isBar ? PathPoint{foot, middle - width / 2} : PathPoint{middle - width / 2, foot};
            const PathPoint opposite =
                isBar ? PathPoint{end, middle + width / 2} : PathPoint{middle + width / 2, end};
            addBox({Kind::Item, Kind::Item, number, point}, graph_.attributesOf(series, item), corner,
                   opposite, rows.front(number), rows.body);
        }
    }
}

// Lines as ribbons.
void GraphPainter::paintRibbons(bool overlay) {
    const Rows rows = seriesRows();
    const double depth = rows.body;
    for (int number = graph_.seriesCount(); number >= 1; --number) {
        const BGRSeries& series = *graph_.series(number);
        if (series.isOverlay != overlay) continue;
        const double z = rows.front(number);
        const double alone = categoryStep() / 16;
        for (int i = 1; i <= series.pointCount(); ++i) {
            const int point = isSeenFromLeft() ? series.pointCount() + 1 - i : i;
            const BGRItem& item = *series.point(point);
            if (item.isNull()) continue;
            const BGRItem *before = series.point(point - 1), *after = series.point(point + 1);
            const bool hasBefore = before && !before->isNull(), hasAfter = after && !after->isNull();
            const PathPoint to = pointPlace(point, item.value);
            PathPoint from = hasBefore ? pointPlace(point - 1, before->value) : to;
            PathPoint end = to;
            if (!hasBefore && hasAfter) continue;
            if (!hasBefore) from.x -= alone, end.x += alone;
            const BGRAttributes& attributes = graph_.attributesOf(series, item);
            const Brush brush = topBrushOf(attributes, brushOf(attributes), from, end);
            const std::vector<PathPoint> outline{at(from.x, from.y, z), at(from.x, from.y, z + depth),
                                                 at(end.x, end.y, z + depth), at(end.x, end.y, z)};
            addFace(Layer::Bodies, {Kind::Series, Kind::Series, number}, outline, brush);
            const double length = std::hypot(outline[3].x - outline[0].x, outline[3].y - outline[0].y);
            GraphShape edge{.element = {Kind::Item, Kind::Item, number, point},
                            .outline = {.width = std::min(scale_, length / 4),
                                        .color = rgbOf(resolveColor(attributes.shade))}};
            edge.path.moveTo(outline[0].x, outline[0].y);
            edge.path.lineTo(outline[3].x, outline[3].y);
            picture_.add(Layer::Bodies, std::move(edge));
        }
    }
}

void GraphPainter::paintAreas3D() {
    const Rows rows = seriesRows();
    const double depth = rows.body, foot = basePosition();
    for (int number = graph_.seriesCount(); number >= 1; --number) {
        const BGRSeries& series = *graph_.series(number);
        if (series.isOverlay) continue;
        const double z = rows.front(number), alone = categoryStep() / 16;
        const Element element{Kind::Series, Kind::Series, number};
        const BGRAttributes& attributes = graph_.attributesOf(series);
        std::vector<SpacePoint> run;
        const auto finish = [&] {
            if (run.empty()) return;
            if (run.size() == 1) run = {{run[0].x - alone, run[0].y, z}, {run[0].x + alone, run[0].y, z}};
            const auto wall = [&](const SpacePoint& a, const SpacePoint& b, const Brush& brush) {
                addBodyFace(element,
                            {{a.x, a.y, z + depth}, {b.x, b.y, z + depth}, {b.x, b.y, z}, {a.x, a.y, z}},
                            brush);
            };
            run.insert(run.begin(), {run.front().x, foot, z});
            run.push_back({run.back().x, foot, z});
            std::vector<std::size_t> order;
            for (std::size_t i = 0; i + 1 < run.size(); ++i) order.push_back(i);
            if (isSeenFromLeft()) std::ranges::reverse(order);
            for (std::size_t i : order) {
                const bool isEnd = i == 0 || i + 2 == run.size();
                wall(run[i], run[i + 1],
                     isEnd ? shadeBrushOf(attributes)
                           : topBrushOf(attributes, lightBrushOf(attributes), {run[i].x, run[i].y},
                                        {run[i + 1].x, run[i + 1].y}));
            }
            wall(run.back(), run.front(), shadeBrushOf(attributes));
            addBodyFace(element, run, brushOf(attributes));
            run.clear();
        };
        for (int point = 1; point <= series.pointCount(); ++point) {
            const BGRItem& item = *series.point(point);
            if (item.isNull()) {
                finish();
                continue;
            }
            const PathPoint place = pointPlace(point, item.value);
            run.push_back({place.x, place.y, z});
        }
        finish();
    }
}

}  // namespace rowvane
