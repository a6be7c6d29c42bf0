#include "platform/draw/path.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace rowvane {

void Path::curveTo(PathPoint handle, PathPoint endHandle, PathPoint end) {
    steps_.push_back(Step::Curve);
    points_.insert(points_.end(), {handle, endHandle, end});
}

void Path::arc(PathPoint center, double radiusX, double radiusY, double from, double to) {
    const auto at = [&](double angle) {
        return PathPoint{center.x + radiusX * std::cos(angle), center.y + radiusY * std::sin(angle)};
    };
    const PathPoint start = at(from);
    add(steps_.empty() || steps_.back() == Step::Close ? Step::Move : Step::Line, start);
    // A single Bézier curve is sufficiently exact for a quarter of an ellipse.
    const int pieces = std::max(1, static_cast<int>(std::ceil(std::abs(to - from) / (std::numbers::pi / 2))));
    const double step = (to - from) / pieces;
    const double reach = 4.0 / 3 * std::tan(step / 4);
    for (int piece = 0; piece < pieces; ++piece) {
        const double begin = from + piece * step, end = begin + step;
        const PathPoint a = at(begin), b = at(end);
        curveTo({a.x - reach * radiusX * std::sin(begin), a.y + reach * radiusY * std::cos(begin)},
                {b.x + reach * radiusX * std::sin(end), b.y - reach * radiusY * std::cos(end)}, b);
    }
}

void Path::rectangle(double left, double top, double right, double bottom) {
    moveTo(left, top);
    lineTo(right, top);
    lineTo(right, bottom);
    lineTo(left, bottom);
    close();
}

void Path::ellipse(PathPoint center, double radiusX, double radiusY) {
    moveTo(center.x + radiusX, center.y);
    arc(center, radiusX, radiusY, 0, 2 * std::numbers::pi);
    close();
}

std::vector<std::vector<PathPoint>> Path::flattened() const {
    std::vector<std::vector<PathPoint>> parts;
    const PathPoint* point = points_.data();
    for (Step step : steps_) {
        if (step == Step::Move || parts.empty()) parts.emplace_back();
        std::vector<PathPoint>& part = parts.back();
        switch (step) {
            case Step::Move:
            case Step::Line:
                part.push_back(*point++);
                break;
            case Step::Curve: {
                const PathPoint start = part.empty() ? point[0] : part.back();
                const double length = std::hypot(point[0].x - start.x, point[0].y - start.y) +
                                      std::hypot(point[1].x - point[0].x, point[1].y - point[0].y) +
                                      std::hypot(point[2].x - point[1].x, point[2].y - point[1].y);
                const int pieces = static_cast<int>(std::clamp(std::sqrt(length) * 2, 2.0, 200.0));
                for (int i = 1; i <= pieces; ++i) {
                    const double t = double(i) / pieces, s = 1 - t;
                    const double w[] = {s * s * s, 3 * s * s * t, 3 * s * t * t, t * t * t};
                    part.push_back(
                        {w[0] * start.x + w[1] * point[0].x + w[2] * point[1].x + w[3] * point[2].x,
                         w[0] * start.y + w[1] * point[0].y + w[2] * point[1].y + w[3] * point[2].y});
                }
                point += 3;
                break;
            }
            case Step::Close:
                if (!part.empty()) part.push_back(PathPoint(part.front()));
                break;
        }
    }
    return parts;
}

}  // namespace rowvane
