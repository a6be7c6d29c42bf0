#include <algorithm>
#include <cmath>
#include <numbers>

#include "graph/draw/graph_painter.h"

namespace rowvane {

namespace {

constexpr double quarter = std::numbers::pi / 2, circle = 2 * std::numbers::pi;

}  // namespace

// The radius that leaves room for the slice that is pulled out furthest.
double GraphPainter::pieRadius(double radius) const {
    double most = 0;
    const int count = graph_.seriesCount();
    for (int number = 1; number <= count; ++number)
        for (const BGRItem& item : graph_.series(number)->points)
            most = std::max(most, std::sqrt(number * radius * radius / count) * item.explodePercent * 0.01);
    return radius > 0 ? radius * radius / (most + radius) : 1;
}

// The slices of a series with something to show, clockwise from the top.
std::vector<GraphPainter::Slice> GraphPainter::slicesOf(int number) const {
    const BGRSeries& series = *graph_.series(number);
    std::vector<Slice> slices;
    double total = 0, sum = 0;
    for (int point = 1; point <= series.pointCount(); ++point)
        total += std::max(series.point(point)->value.numberOr(point), 0.0);
    for (int point = 1; point <= series.pointCount(); ++point) {
        const double value = series.point(point)->value.numberOr(point);
        if (!(value > 0)) continue;
        const double from = sum / total * circle - quarter;
        sum += value;
        slices.push_back(
            {point, from, sum / total * circle - quarter, series.point(point)->explodePercent * 0.01});
    }
    return slices;
}

void GraphPainter::paintPie() {
    const PathPoint center = picture_.layout.plotCenter;
    const double full = picture_.layout.plotSize / 2.0, radius = pieRadius(full);
    const int count = graph_.seriesCount();
    for (int number = count; number >= 1; --number) {
        const double outer = radius * number / count, inner = radius * (number - 1) / count;
        for (const Slice& slice : slicesOf(number)) {
            const double middle = (slice.from + slice.to) / 2;
            const PathPoint place{center.x + std::cos(middle) * outer * slice.pulled,
                                  center.y + std::sin(middle) * outer * slice.pulled};
            GraphShape shape{.element = {Kind::Item, Kind::Item, number, slice.point},
                             .outline = {.width = 1.2 * scale_, .color = background()},
                             .inside = brushOf(graph_.sliceAttributes(*graph_.series(number), slice.point))};
            if (slice.to - slice.from < circle - 1e-9) shape.path.moveTo(place.x, place.y);
            shape.path.arc(place, outer, outer, slice.from, slice.to);
            shape.path.close();
            picture_.add(Layer::Bodies, std::move(shape));
            if (count > 1) continue;
            texts_.setPoint(number, slice.point);
            addPieLabel({Kind::Item, Kind::PieLabel, number, slice.point}, place, (inner + outer) / 2, middle,
                        full);
        }
        if (count == 1) continue;
        texts_.setSeries(number);
        addPieLabel({Kind::Series, Kind::PieLabel, number}, center, (inner + outer) / 2,
                    number * std::numbers::pi / (count + 1) - quarter, full);
    }
}

void GraphPainter::paintPie3D() {
    const PathPoint center = picture_.layout.plotCenter;
    const double full = picture_.layout.plotSize / 2.0, radius = pieRadius(full);
    const int count = graph_.seriesCount();
    const Rows rows = seriesRows();
    for (int number = count; number >= 1; --number) {
        const double outer = radius * std::sqrt(double(number) / count);
        const double inner = radius * std::sqrt((number - 1.0) / count), z = rowOf(number);
        const BGRSeries& series = *graph_.series(number);
        struct Body {
            Slice slice;
            PathPoint place;
            std::vector<SpacePoint> face;
        };
        std::vector<Body> bodies;
        for (const Slice& slice : slicesOf(number)) {
            const double middle = (slice.from + slice.to) / 2;
            Body body{slice,
                      {center.x + std::cos(middle) * outer * slice.pulled,
                       center.y + std::sin(middle) * outer * slice.pulled},
                      {}};
            const int pieces = std::max(2, static_cast<int>(std::ceil((slice.to - slice.from) * 30)));
            for (int i = 0; i <= pieces; ++i) {
                const double angle = slice.from + (slice.to - slice.from) * i / pieces;
                body.face.push_back(
                    {body.place.x + std::cos(angle) * outer, body.place.y + std::sin(angle) * outer, z});
            }
            if (slice.to - slice.from < circle - 1e-9) body.face.push_back({body.place.x, body.place.y, z});
            bodies.push_back(std::move(body));
        }
        // The walls of those behind first; no wall reaches above the faces.
        std::ranges::stable_sort(bodies, {}, [&](const Body& body) {
            const double angle = (body.slice.from + body.slice.to) / 2;
            return std::sin(angle) * (graph_.elevation < 0 ? 1 : -1);
        });
        for (const Body& body : bodies) {
            const Element element{Kind::Item, Kind::Item, number, body.slice.point};
            const Brush shade = shadeBrushOf(graph_.sliceAttributes(series, body.slice.point));
            addRim(element, body.face, rows.body, shade);
        }
        for (const Body& body : bodies) {
            const Element element{Kind::Item, Kind::Item, number, body.slice.point};
            addBodyFace(element, body.face, brushOf(graph_.sliceAttributes(series, body.slice.point)));
            if (count > 1) continue;
            texts_.setPoint(number, body.slice.point);
            addPieLabel({Kind::Item, Kind::PieLabel, number, body.slice.point}, body.place,
                        (inner + outer) / 2, (body.slice.from + body.slice.to) / 2, full, z, rows.body);
        }
        if (count == 1) continue;
        texts_.setSeries(number);
        addPieLabel({Kind::Series, Kind::PieLabel, number}, center, (inner + outer) / 2,
                    number * std::numbers::pi / (count + 1) - quarter, full, z, rows.body);
    }
}

// A text beside the pie with a line that leads to what it tells of.
void GraphPainter::addPieLabel(const Element& element, PathPoint from, double distance, double angle,
                               double radius, double z, double depth) {
    const Label text = label(BGRTextKind::PieLabels);
    if (text.isEmpty()) return;
    const PathPoint center = picture_.layout.plotCenter;
    const double x = center.x + std::cos(angle) * 1.1 * radius, y = center.y + std::sin(angle) * 1.1 * radius;
    PathPoint anchor = at(x, y, z);
    // Behind the wall of the pie, where one can be seen.
    const PathPoint behind = at(x, y, z + depth);
    if (std::abs(behind.y - center.y) > std::abs(anchor.y - center.y)) anchor = behind;
    GraphShape leader{.element = {element.clicked, element.clicked, element.series, element.point},
                      .outline = {.width = scale_, .color = mixed(background(), text.style.color, 0.5)}};
    const PathPoint start = at(from.x + std::cos(angle) * distance, from.y + std::sin(angle) * distance, z);
    leader.path.moveTo(start.x, start.y);
    leader.path.lineTo(anchor.x, anchor.y);
    // A slice covers its own line.
    picture_.add(graph_.seriesCount() > 1 ? Layer::Lines : Layer::Ground, std::move(leader));
    const bool isRight = anchor.x >= center.x, isAbove = anchor.y < center.y;
    const int gap = static_cast<int>(3 * scale_);
    addLabel(element, text,
             {static_cast<int>(std::lround(anchor.x)) + (isRight ? gap : -gap - text.size.width),
              static_cast<int>(std::lround(anchor.y)) - (isAbove ? text.size.height : 0)});
}

}  // namespace rowvane
