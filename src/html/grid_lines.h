#pragma once

#include <vector>

namespace rowvane {

// From one edge of an object to the other along one axis, in parts of an inch, and between which lines of the
// table that is.
struct GridExtent {
    int begin = 0, end = 0;
    int first = 0, last = 0;

    int lines() const { return last - first; }
    bool meets(const GridExtent& other) const { return first < other.last && other.first < last; }
};

// Pixels as parts of an inch; no object is without one.
GridExtent gridExtent(int begin, int length, int dpi, int partsPerInch);

// Draws lines through the edges, from 0, and tells each extent between which it lies. Edges next to each
// other share a line, unless an object would go.
std::vector<int> drawGridLines(const std::vector<GridExtent*>& extents);

}  // namespace rowvane
