#pragma once

#include <cstdint>
#include <vector>

#include "platform/draw/image.h"

namespace rowvane {

// A position between pixels. The center of the first pixel is at 0.5.
struct PathPoint {
    double x = 0;
    double y = 0;

    bool operator==(const PathPoint&) const = default;
};

// Lines and curves whose points can be between pixels, for smooth drawings such as graphs. A path can have
// several parts. Each begins with moveTo.
class Path {
 public:
    enum class Step : std::uint8_t { Move, Line, Curve, Close };  // with 1, 1, 3 and 0 points

    void moveTo(double x, double y) { add(Step::Move, {x, y}); }
    void lineTo(double x, double y) { add(Step::Line, {x, y}); }
    void curveTo(PathPoint handle, PathPoint endHandle, PathPoint end);
    void close() { steps_.push_back(Step::Close); }

    // Appends a part of an ellipse, and a line to its start. Angles are in radians, clockwise from the right.
    void arc(PathPoint center, double radiusX, double radiusY, double from, double to);
    void rectangle(double left, double top, double right, double bottom);
    void ellipse(PathPoint center, double radiusX, double radiusY);

    bool isEmpty() const { return steps_.empty(); }
    const std::vector<Step>& steps() const { return steps_; }
    const std::vector<PathPoint>& points() const { return points_; }

    // Converts each part to a sequence of short lines. A closed part ends at its first point.
    std::vector<std::vector<PathPoint>> flattened() const;

 private:
    void add(Step step, PathPoint point) {
        steps_.push_back(step);
        points_.push_back(point);
    }

    std::vector<Step> steps_;
    std::vector<PathPoint> points_;
};

}  // namespace rowvane
