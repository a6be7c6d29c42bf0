#pragma once

#include <vector>

namespace rowvane {

// The extent of an object along one axis, in fractions of an inch, and the numbers of the grid lines at its
// edges.
struct GridExtent {
    int begin = 0, end = 0;
    int first = 0, last = 0;

    int lines() const { return last - first; }
    bool meets(const GridExtent& other) const { return first < other.last && other.first < last; }
};

// Converts a position and a length in pixels to fractions of an inch. The extent is never empty.
GridExtent gridExtent(int begin, int length, int dpi, int partsPerInch);

// Draws grid lines at the edges of the extents, and stores their numbers in each extent. Returns the
// positions of the lines; the first one is 0. Edges that are at most one unit apart share a line, unless an
// object would then have no extent.
std::vector<int> drawGridLines(const std::vector<GridExtent*>& extents);

}  // namespace rowvane
