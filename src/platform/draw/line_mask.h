#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/draw/path.h"

namespace rowvane {

// How much of each pixel a line of a few pixels' width covers, with round corners and ends. Where it meets
// itself it covers no more. This is several times faster than filling its outline.
class LineMask {
 public:
    static constexpr double widest = 8;

    LineMask(const Rect& visible, double width);

    void add(PathPoint from, PathPoint to);

    // Of the pixels from `left` on, 0 to 255; empty where the line doesn't come.
    struct Row {
        int left;
        std::span<const std::uint8_t> cover;
    };
    int top() const { return visible_.top; }
    int bottom() const { return visible_.bottom; }
    Row row(int y) const;

 private:
    struct Extent {
        int left, right;
    };

    Rect visible_;
    float half_;  // of the width
    std::vector<std::uint8_t> cover_;
    std::vector<Extent> extents_;  // of each row
};

}  // namespace rowvane
