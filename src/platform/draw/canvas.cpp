#include "platform/draw/canvas.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <vector>

namespace rowvane {

std::span<const int> dashesOf(Pen::Style style) {
    static constexpr std::array dash{18, 6};
    static constexpr std::array dot{3, 3};
    static constexpr std::array dashDot{9, 6, 3, 6};
    static constexpr std::array dashDotDot{9, 3, 3, 3, 3, 3};
    switch (style) {
        case Pen::Style::Dash:
            return dash;
        case Pen::Style::Dot:
            return dot;
        case Pen::Style::DashDot:
            return dashDot;
        case Pen::Style::DashDotDot:
            return dashDotDot;
        default:
            return {};
    }
}

void Canvas::line(Point from, Point to, const Pen& pen) {
    const std::array ends{from, to};
    polyline(ends, pen);
}

void Canvas::setPixel(Point point, Color color) {
    fillRect({point.x, point.y, point.x + 1, point.y + 1}, {.color = color});
}

void Canvas::drawPath(const Path& path, const Stroke& outline, const Brush& inside) {
    const Pen pen{
        .style = outline.width > 0 ? outline.style : Pen::Style::None,
        .width = std::max(1, static_cast<int>(std::lround(std::min(outline.width, double(farAway))))),
        .color = outline.color};
    const auto pixel = [](PathPoint point) {
        const auto near = [](double place) {
            return static_cast<int>(std::floor(std::clamp(place, double(-farAway), double(farAway))));
        };
        return Point{near(point.x), near(point.y)};
    };
    // Combine all parts in one outline. The connections between them don't enclose an area, because each is
    // used in both directions.
    std::vector<Point> area;
    for (const std::vector<PathPoint>& part : path.flattened()) {
        std::vector<Point> points;
        for (PathPoint point : part)
            if (points.empty() || points.back() != pixel(point)) points.push_back(pixel(point));
        if (inside.style != Brush::Style::None) {
            area.insert(area.end(), points.begin(), points.end());
            area.push_back(points.front());
            area.push_back(area.front());
        }
    }
    if (area.size() > 2) polygon(area, noPen, inside);
    if (outline.width <= 0) return;
    for (const std::vector<PathPoint>& part : path.flattened()) {
        std::vector<Point> points;
        for (PathPoint point : part) points.push_back(pixel(point));
        polyline(points, pen);
    }
}

void Canvas::rectangle(const Rect& box, const Pen& pen, const Brush& brush) {
    roundRectangle(box, {}, pen, brush);
}

void Canvas::ellipse(const Rect& wanted, const Pen& pen, const Brush& brush) {
    const Rect box = nearby(wanted);
    roundRectangle(box, {box.width(), box.height()}, pen, brush);
}

void Canvas::roundRectangle(const Rect& wanted, Size corner, const Pen& pen, const Brush& brush) {
    const Rect box = nearby(wanted);
    if (box.isEmpty()) return;
    if (pen.style == Pen::Style::None && corner == Size{}) {
        return fillRect({box.left, box.top, box.right - 1, box.bottom - 1}, brush);
    }
    // The outline runs through the centers of the outermost pixels.
    const int inset = pen.style == Pen::Style::InsideFrame ? std::clamp(pen.width / 2, 0, farAway) : 0;
    const double left = box.left + inset, top = box.top + inset;
    const double right = std::max(left, box.right - 1.0 - inset);
    const double bottom = std::max(top, box.bottom - 1.0 - inset);
    const double radiusX = std::min(std::abs(double(corner.width)), right - left) / 2;
    const double radiusY = std::min(std::abs(double(corner.height)), bottom - top) / 2;
    // Use enough pieces for each quarter that the corners look smooth.
    const int pieces = static_cast<int>(std::clamp(std::sqrt(std::max(radiusX, radiusY)) * 2, 1.0, 90.0));
    const bool round = radiusX > 0 && radiusY > 0;
    std::vector<Point> points;
    for (int quarter = 0; quarter < 4; ++quarter) {
        const double centerX = quarter == 0 || quarter == 3 ? right - radiusX : left + radiusX;
        const double centerY = quarter < 2 ? top + radiusY : bottom - radiusY;
        for (int piece = 0; piece <= (round ? pieces : 0); ++piece) {
            const double angle = (quarter + double(piece) / pieces) * std::numbers::pi / 2;
            const double x = round ? centerX + radiusX * std::cos(angle) : quarter % 3 == 0 ? right : left;
            const double y = round ? centerY - radiusY * std::sin(angle) : quarter < 2 ? top : bottom;
            points.push_back({static_cast<int>(std::lround(x)), static_cast<int>(std::lround(y))});
        }
    }
    polygon(points, pen, brush);
}

void Canvas::frameRect(const Rect& box, const Brush& brush) {
    if (box.isEmpty()) return;
    fillRect({box.left, box.top, box.right, box.top + 1}, brush);
    fillRect({box.left, box.bottom - 1, box.right, box.bottom}, brush);
    fillRect({box.left, box.top, box.left + 1, box.bottom}, brush);
    fillRect({box.right - 1, box.top, box.right, box.bottom}, brush);
}

void Canvas::drawImage(const Image& image, Point corner) {
    drawImage(image, image.bounds(), image.bounds().movedBy(corner.x, corner.y));
}

void Canvas::drawFixedImage(const FixedImage& image, const Rect& target) {
    drawImage(*image.image, image.image->bounds(), target);
}

}  // namespace rowvane
