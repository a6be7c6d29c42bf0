#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/draw/path.h"

namespace rowvane {

// The coverage of each pixel by a line that is a few pixels wide, with rounded corners and ends. Pixels at
// which the line crosses itself aren't covered twice. This is several times faster than filling the outline
// of the line.
class LineMask {
 public:
    static constexpr double widest = 8;

    LineMask(const Rect& visible, double width);

    void add(PathPoint from, PathPoint to);

    // The coverage of the pixels from `left` on, from 0 to 255. Empty if the line doesn't touch the row.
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
    float half_;  // half of the line width
    std::vector<std::uint8_t> cover_;
    std::vector<Extent> extents_;  // the covered part of each row
};

}  // namespace rowvane
