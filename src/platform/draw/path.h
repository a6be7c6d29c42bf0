#pragma once

#include <cstdint>
#include <vector>

#include "platform/draw/image.h"

namespace rowvane {

// A place between the pixels: the middle of the first one is at 0.5.
struct PathPoint {
    double x = 0;
    double y = 0;

    bool operator==(const PathPoint&) const = default;
};

// Lines and curves with corners anywhere, for what has to look smooth: graphs. It may have several parts,
// each begun by moveTo.
class Path {
 public:
    enum class Step : std::uint8_t { Move, Line, Curve, Close };  // with 1, 1, 3 and 0 points

    void moveTo(double x, double y) { add(Step::Move, {x, y}); }
    void lineTo(double x, double y) { add(Step::Line, {x, y}); }
    void curveTo(PathPoint handle, PathPoint endHandle, PathPoint end);
    void close() { steps_.push_back(Step::Close); }

    // Goes on along an ellipse, first with a line to where it starts. Angles are radians, from the right
    // downwards.
    void arc(PathPoint center, double radiusX, double radiusY, double from, double to);
    void rectangle(double left, double top, double right, double bottom);
    void ellipse(PathPoint center, double radiusX, double radiusY);

    bool isEmpty() const { return steps_.empty(); }
    const std::vector<Step>& steps() const { return steps_; }
    const std::vector<PathPoint>& points() const { return points_; }

    // The parts as chains of short lines; a closed one ends where it began.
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
