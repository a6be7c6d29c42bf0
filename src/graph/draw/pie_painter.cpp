#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

#include "graph/draw/graph_painter.h"

namespace rowvane {

namespace {

constexpr double quarter = std::numbers::pi / 2;

PathPoint onCircle(PathPoint center, double angle, double radius) {
    return {center.x + std::cos(angle) * radius, center.y + std::sin(angle) * radius};
}

bool touch(const Rect& a, const Rect& b) {
    return !intersect(a, b).isEmpty();
}

}  // namespace

// The radius that leaves room for the slice that is pulled out furthest.
double GraphPainter::pieRadius(double radius) const {
    double most = 0;
    const int count = graph_.seriesCount();
    for (int number = 1; number <= count; ++number) {
        const BGRSeries& series = *graph_.series(number);
        for (int point = 1; point <= series.pointCount(); ++point)
            most = std::max(most, std::sqrt(number * radius * radius / count) *
                                      series.point(point)->explodePercent * 0.01);
    }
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
    const double radius = pieRadius(picture_.layout.plotSize / 2.0);
    const int count = graph_.seriesCount();
    for (int number = count; number >= 1; --number) {
        const double outer = radius * number / count, inner = radius * (number - 1) / count;
        for (const Slice& slice : slicesOf(number)) {
            const double middle = slice.middle();
            const PathPoint place = onCircle(center, middle, outer * slice.pulled);
            const double arc = slice.size() * outer;
            GraphShape shape{.element = {Kind::Item, Kind::Item, number, slice.point},
                             .outline = {.width = std::min(1.2 * scale_, arc / 4), .color = background()},
                             .inside = brushOf(graph_.sliceAttributes(*graph_.series(number), slice.point))};
            if (!slice.isCircle()) shape.path.moveTo(place.x, place.y);
            shape.path.arc(place, outer, outer, slice.from, slice.to);
            shape.path.close();
            picture_.add(Layer::Bodies, std::move(shape));
            if (count > 1) continue;
            texts_.setPoint(number, slice.point);
            addPieLabel({{Kind::Item, Kind::PieLabel, number, slice.point},
                         middle,
                         slice.size(),
                         onCircle(place, middle, (inner + outer) / 2)});
        }
        if (count == 1) continue;
        texts_.setSeries(number);
        const double angle = ringLabelAngle(number);
        addPieLabel({{Kind::Series, Kind::PieLabel, number},
                     angle,
                     circle,
                     onCircle(center, angle, (inner + outer) / 2)});
    }
    paintPieLabels();
}

GraphPainter::SliceBody GraphPainter::bodyOf(const Slice& slice, double radius, double z) const {
    SliceBody body{slice, onCircle(picture_.layout.plotCenter, slice.middle(), radius * slice.pulled), {}};
    const int pieces = std::max(2, static_cast<int>(std::ceil(slice.size() * 30)));
    for (int i = 0; i <= pieces; ++i) {
        const PathPoint corner = onCircle(body.tip, slice.from + slice.size() * i / pieces, radius);
        body.face.push_back({corner.x, corner.y, z});
    }
    if (!slice.isCircle()) body.face.push_back({body.tip.x, body.tip.y, z});
    return body;
}

void GraphPainter::paintPie3D() {
    const PathPoint center = picture_.layout.plotCenter;
    const double radius = pieRadius(picture_.layout.plotSize / 2.0);
    const int count = graph_.seriesCount();
    const Rows rows = seriesRows();
    for (int number = count; number >= 1; --number) {
        const double outer = radius * std::sqrt(double(number) / count);
        const double inner = radius * std::sqrt((number - 1.0) / count), z = rows.front(number);
        const BGRSeries& series = *graph_.series(number);
        std::vector<SliceBody> bodies;
        for (const Slice& slice : slicesOf(number)) bodies.push_back(bodyOf(slice, outer, z));
        // The walls of those behind first; no wall reaches above the faces.
        std::ranges::stable_sort(bodies, {}, [&](const SliceBody& body) {
            return std::sin(body.slice.middle()) * (graph_.elevation < 0 ? 1 : -1);
        });
        for (const SliceBody& body : bodies) {
            const Element element{Kind::Item, Kind::Item, number, body.slice.point};
            const Brush shade = shadeBrushOf(graph_.sliceAttributes(series, body.slice.point));
            addRim(element, body.face, rows.body, shade);
        }
        for (const SliceBody& body : bodies) {
            const Element element{Kind::Item, Kind::Item, number, body.slice.point};
            addBodyFace(element, body.face, brushOf(graph_.sliceAttributes(series, body.slice.point)));
            if (count > 1) continue;
            texts_.setPoint(number, body.slice.point);
            const double middle = body.slice.middle();
            const PathPoint start = onCircle(body.tip, middle, (inner + outer) / 2);
            addPieLabel({{Kind::Item, Kind::PieLabel, number, body.slice.point},
                         middle,
                         body.slice.size(),
                         at(start.x, start.y, z),
                         z,
                         rows.body});
        }
        if (count == 1) continue;
        texts_.setSeries(number);
        const double angle = ringLabelAngle(number);
        const PathPoint start = onCircle(center, angle, (inner + outer) / 2);
        addPieLabel(
            {{Kind::Series, Kind::PieLabel, number}, angle, circle, at(start.x, start.y, z), z, rows.body});
    }
    paintPieLabels();
}

// --- Labels: texts beside the pie with lines that lead to what they tell of

double GraphPainter::ringLabelAngle(int series) const {
    return series * std::numbers::pi / (graph_.seriesCount() + 1) - quarter;
}

void GraphPainter::addPieLabel(PieLabel added) {
    added.text = label(BGRTextKind::PieLabels);
    fitLines(added.text, pieLabelWidth(), mostLines);
    if (added.text.isEmpty()) return;
    placePieLabel(added);
    pieLabels_.push_back(std::move(added));
}

// A place around the pie, in its radii; behind its wall, where one can be seen.
PathPoint GraphPainter::besidePie(const PieLabel& label, double angle, double distance) const {
    const PathPoint center = picture_.layout.plotCenter;
    const PathPoint place = onCircle(center, angle, distance * picture_.layout.plotSize / 2.0);
    const PathPoint front = at(place.x, place.y, label.z),
                    behind = at(place.x, place.y, label.z + label.depth);
    return std::abs(behind.y - center.y) > std::abs(front.y - center.y) ? behind : front;
}

void GraphPainter::placePieLabel(PieLabel& label) const {
    const PathPoint center = picture_.layout.plotCenter;
    label.anchor = besidePie(label, label.angle, 1.1);
    const bool isRight = label.anchor.x >= center.x, isAbove = label.anchor.y < center.y;
    const int gap = static_cast<int>(3 * scale_);
    const Size size = label.text.size;
    label.box.left = static_cast<int>(std::lround(label.anchor.x)) + (isRight ? gap : -gap - size.width);
    label.box.left = std::max(0, std::min(label.box.left, graph_.width() - size.width));
    label.box.top = static_cast<int>(std::lround(label.anchor.y)) - (isAbove ? size.height : 0);
    label.box.right = label.box.left + size.width;
    label.box.bottom = label.box.top + size.height;
}

// Those of thin slices push each other aside, but not over the top.
void GraphPainter::spreadPieLabels() {
    const std::size_t mostRounds = 20'000 / (pieLabels_.size() + 1);
    constexpr double push = circle / 720, farthest = circle / 6, top = -quarter + push;
    std::ranges::stable_sort(pieLabels_, {}, &PieLabel::own);
    bool arePushed = true;
    for (std::size_t round = 0; round < mostRounds && arePushed; ++round) {
        arePushed = false;
        for (std::size_t next = 1; next < pieLabels_.size(); ++next) {
            PieLabel &a = pieLabels_[next - 1], &b = pieLabels_[next];
            if (!touch(a.box, b.box)) continue;
            a.angle = std::max({a.angle - push, a.own - farthest, top});
            b.angle = std::min({b.angle + push, b.own + farthest, top + circle - 2 * push});
            placePieLabel(a);
            placePieLabel(b);
            arePushed = true;
        }
    }
}

void GraphPainter::paintPieLabels() {
    spreadPieLabels();
    // When the circle is full, large slices keep theirs.
    std::ranges::stable_sort(pieLabels_, std::greater(), &PieLabel::share);
    std::vector<Rect> taken;
    for (const PieLabel& label : pieLabels_) {
        if (std::ranges::any_of(taken, [&](const Rect& box) { return touch(box, label.box); })) continue;
        taken.push_back(label.box);
        const Element& element = label.element;
        GraphShape leader{
            .element = {element.clicked, element.clicked, element.series, element.point},
            .outline = {.width = scale_, .color = mixed(background(), label.text.style.color, 0.5)}};
        leader.path.moveTo(label.start.x, label.start.y);
        if (label.angle != label.own) {
            const PathPoint edge = besidePie(label, label.own, 1.04);
            leader.path.lineTo(edge.x, edge.y);
        }
        leader.path.lineTo(label.anchor.x, label.anchor.y);
        // A slice covers its own line.
        picture_.add(graph_.seriesCount() > 1 ? Layer::Lines : Layer::Ground, std::move(leader));
        addLabel(element, label.text, {label.box.left, label.box.top});
    }
}

}  // namespace rowvane
