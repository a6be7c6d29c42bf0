#include "graph/draw/pie_painter.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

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

bool PiePainter::layOut() {
    const BGRLayout::Region& chart = region(Region::Chart);
    const int series = graph_.seriesCount();
    const int count = series > 1 ? series : series == 1 ? graph_.series(1)->pointCount() : 0;
    int lines = 1;
    const auto measure = [&] {
        Size largest;
        for (int i = 1; i <= std::min(count, mostMeasured); ++i) {
            if (series == 1 && graph_.sliceValue(*graph_.series(1), i) <= 0) continue;
            series > 1 ? texts_.setSeries(i) : texts_.setPoint(1, i);
            Label text = label(BGRTextKind::PieLabels);
            if (lines > 1) fitLines(text, labelWidth(), lines);
            largest = {std::max(largest.width, text.size.width), std::max(largest.height, text.size.height)};
        }
        return largest;
    };
    Size labels = shrinkToFit(BGRTextKind::PieLabels, measure, &Size::width, labelWidth());
    if (labels.width > labelWidth()) {
        lines = mostLines;
        labels = measure();
    }
    const int width = chart.width - 2 * std::min(labels.width, widestLabel()),
              height = chart.height - 2 * labels.height;
    if (width < 10 || height < 10) return false;
    picture_.layout.plotSize = std::min(width, height);
    picture_.layout.plotCenter = {chart.x + chart.width / 2.0, chart.y + chart.height / 2.0};
    return true;
}

// Returns the radius that leaves enough room for the slice that is pulled out farthest.
double PiePainter::pieRadius() const {
    const double radius = picture_.layout.plotSize / 2.0;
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

// Returns the slices of a series with values above 0, clockwise from the top.
std::vector<PiePainter::Slice> PiePainter::slicesOf(int number) const {
    const BGRSeries& series = *graph_.series(number);
    std::vector<Slice> slices;
    const double whole = graph_.sumOfSlices(series);
    double from = -quarter, sum = 0;
    for (int point = 1; point <= series.pointCount(); ++point) {
        const double value = graph_.sliceValue(series, point);
        if (value <= 0) continue;
        sum += value;
        const double to = sum / whole * circle - quarter;
        slices.push_back({point, from, to, series.point(point)->explodePercent * 0.01});
        from = to;
    }
    return slices;
}

void PiePainter::paint() {
    graph_.is3D ? paintBody() : paintFlat();
}

void PiePainter::paintFlat() {
    const PathPoint center = picture_.layout.plotCenter;
    const double radius = pieRadius();
    const int count = graph_.seriesCount();
    for (int number = count; number >= 1; --number) {
        const double outer = radius * number / count, inner = radius * (number - 1) / count;
        const std::vector<Slice> slices = slicesOf(number);
        for (const Slice& slice : slices) {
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
        if (count == 1 || slices.empty()) continue;
        texts_.setSeries(number);
        const double angle = ringLabelAngle(number);
        addPieLabel({{Kind::Series, Kind::PieLabel, number},
                     angle,
                     circle,
                     onCircle(center, angle, (inner + outer) / 2)});
    }
    paintLabels();
}

std::vector<PiePainter::SpacePoint> PiePainter::faceOf(const Slice& slice, PathPoint tip, double radius,
                                                       double z) {
    std::vector<SpacePoint> face;
    const int pieces = std::max(2, static_cast<int>(std::ceil(slice.size() * 30)));
    for (int i = 0; i <= pieces; ++i) {
        const PathPoint corner = onCircle(tip, slice.from + slice.size() * i / pieces, radius);
        face.push_back({corner.x, corner.y, z});
    }
    if (!slice.isCircle()) face.push_back({tip.x, tip.y, z});
    return face;
}

// Adds the walls of all slices of a ring, from the farthest to the nearest. Slices are split at the farthest
// and the nearest point of the pie. Otherwise, a wall could be partly in front of its neighbor and partly in
// the background.
void PiePainter::addWalls(int series, std::vector<Slice> slices, double radius, double z, double depth) {
    const PathPoint center = picture_.layout.plotCenter;
    const auto farther = [&](double x, double y) {
        return picture_.view.distance(center.x + x, center.y + y, z) -
               picture_.view.distance(center.x, center.y, z);
    };
    const double farthest = std::atan2(farther(0, 1), farther(1, 0));
    struct Wall {
        Slice slice;
        PathPoint tip;
        double distance;  // angle from the farthest point
    };
    std::vector<Wall> walls;
    for (const Slice& slice : slices) {
        const PathPoint tip = onCircle(center, slice.middle(), radius * slice.pulled);
        Slice piece = slice;
        for (double cut = farthest - 2 * circle; piece.from < slice.to; cut += circle / 2) {
            if (cut <= piece.from) continue;
            piece.to = std::min(cut, slice.to);
            walls.push_back({piece, tip, std::abs(std::remainder(piece.middle() - farthest, circle))});
            piece.from = piece.to;
        }
    }
    std::ranges::stable_sort(walls, {}, &Wall::distance);
    for (const Wall& wall : walls) {
        const int point = wall.slice.point;
        addRim({Kind::Item, Kind::Item, series, point}, faceOf(wall.slice, wall.tip, radius, z), depth,
               shadeBrushOf(graph_.sliceAttributes(*graph_.series(series), point)));
    }
}

void PiePainter::paintBody() {
    const PathPoint center = picture_.layout.plotCenter;
    const double radius = pieRadius();
    const int count = graph_.seriesCount();
    const double depth = std::max(1.0, std::round(2 * radius * graph_.depth));
    makeView(depth, false);
    const Rows rows = seriesRows(depth);
    for (int number = count; number >= 1; --number) {
        const double outer = radius * std::sqrt(double(number) / count);
        const double inner = radius * std::sqrt((number - 1.0) / count), z = rows.front(number);
        const BGRSeries& series = *graph_.series(number);
        const std::vector<Slice> slices = slicesOf(number);
        addWalls(number, slices, outer, z, rows.body);
        for (const Slice& slice : slices) {
            const Element element{Kind::Item, Kind::Item, number, slice.point};
            const double middle = slice.middle();
            const PathPoint tip = onCircle(center, middle, outer * slice.pulled);
            addBodyFace(element, faceOf(slice, tip, outer, z),
                        brushOf(graph_.sliceAttributes(series, slice.point)));
            if (count > 1) continue;
            texts_.setPoint(number, slice.point);
            const PathPoint start = onCircle(tip, middle, (inner + outer) / 2);
            addPieLabel({{Kind::Item, Kind::PieLabel, number, slice.point},
                         middle,
                         slice.size(),
                         at(start.x, start.y, z),
                         z,
                         rows.body});
        }
        if (count == 1 || slices.empty()) continue;
        texts_.setSeries(number);
        const double angle = ringLabelAngle(number);
        const PathPoint start = onCircle(center, angle, (inner + outer) / 2);
        addPieLabel(
            {{Kind::Series, Kind::PieLabel, number}, angle, circle, at(start.x, start.y, z), z, rows.body});
    }
    paintLabels();
}

// --- Labels beside the pie, with lines to their slices

double PiePainter::ringLabelAngle(int series) const {
    return series * std::numbers::pi / (graph_.seriesCount() + 1) - quarter;
}

void PiePainter::addPieLabel(PieLabel added) {
    added.text = label(BGRTextKind::PieLabels);
    fitLines(added.text, labelWidth(), mostLines);
    if (added.text.isEmpty() || added.text.size.width > widestLabel()) return;
    placeLabel(added);
    labels_.push_back(std::move(added));
}

// Returns a point around the pie. `distance` is in radii.
PiePainter::SpacePoint PiePainter::around(const PieLabel& label, double angle, double distance) const {
    const BGRLayout& layout = picture_.layout;
    const PathPoint place = onCircle(layout.plotCenter, angle, distance * layout.plotSize / 2.0);
    return {place.x, place.y, label.z};
}

// Returns the position in the picture of a point around the pie. The point is at the back of the pie if the
// outer wall is visible there.
PathPoint PiePainter::beside(const PieLabel& label, double angle, double distance) const {
    const SpacePoint place = around(label, angle, distance), next = around(label, angle + 0.01, distance);
    return at(place.x, place.y, place.z + (isWallVisible(place, next, label.depth) ? label.depth : 0));
}

void PiePainter::placeLabel(PieLabel& label) const {
    label.anchor = beside(label, label.angle, 1.1);
    // Extend the label away from the pie. The direction in which the edge of the rotated pie runs tells on
    // which side the label is.
    const SpacePoint place = around(label, label.angle, 1), next = around(label, label.angle + 0.01, 1);
    const PathPoint from = at(place.x, place.y, place.z), to = at(next.x, next.y, next.z);
    const bool isRight = to.y >= from.y, isAbove = to.x > from.x;
    const int gap = static_cast<int>(3 * scale_);
    const Size size = label.text.size;
    label.box.left = static_cast<int>(std::lround(label.anchor.x)) + (isRight ? gap : -gap - size.width);
    label.box.left = std::max(0, std::min(label.box.left, graph_.width() - size.width));
    label.box.top = static_cast<int>(std::lround(label.anchor.y)) - (isAbove ? size.height : 0);
    label.box.right = label.box.left + size.width;
    label.box.bottom = label.box.top + size.height;
}

// Moves the labels of thin slices along the circle until they don't overlap. No label moves across the top of
// the circle.
void PiePainter::spreadLabels() {
    const std::size_t mostRounds = 20'000 / (labels_.size() + 1);
    constexpr double push = circle / 720, farthest = circle / 6, top = -quarter + push;
    std::ranges::stable_sort(labels_, {}, &PieLabel::targetAngle);
    bool arePushed = true;
    for (std::size_t round = 0; round < mostRounds && arePushed; ++round) {
        arePushed = false;
        for (std::size_t next = 1; next < labels_.size(); ++next) {
            PieLabel &a = labels_[next - 1], &b = labels_[next];
            if (!touch(a.box, b.box)) continue;
            a.angle = std::max({a.angle - push, a.targetAngle - farthest, top});
            b.angle = std::min({b.angle + push, b.targetAngle + farthest, top + circle - 2 * push});
            placeLabel(a);
            placeLabel(b);
            arePushed = true;
        }
    }
}

void PiePainter::paintLabels() {
    spreadLabels();
    // If there isn't enough room for all labels, those of large slices take precedence.
    std::ranges::stable_sort(labels_, std::greater(), &PieLabel::targetSize);
    for (const PieLabel& label : labels_) {
        const Element& element = label.element;
        if (!addLabel(element, label.text, {label.box.left, label.box.top})) continue;
        GraphShape leader{
            .element = {element.clicked, element.clicked, element.series, element.point},
            .outline = {.width = scale_, .color = mixed(background(), label.text.style.color, 0.5)}};
        leader.path.moveTo(label.start.x, label.start.y);
        if (label.angle != label.targetAngle) {
            const PathPoint edge = beside(label, label.targetAngle, 1.04);
            leader.path.lineTo(edge.x, edge.y);
        }
        leader.path.lineTo(label.anchor.x, label.anchor.y);
        // For a single series, the slice covers the part of the line that is inside it.
        picture_.add(graph_.seriesCount() > 1 ? Layer::Lines : Layer::Ground, std::move(leader));
    }
}

}  // namespace rowvane
