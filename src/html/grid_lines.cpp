#include "html/grid_lines.h"

#include <algorithm>
#include <climits>
#include <cstdint>

namespace rowvane {

GridExtent gridExtent(int begin, int length, int dpi, int partsPerInch) {
    auto part = [=](std::int64_t pixels) {
        return static_cast<int>(std::clamp<std::int64_t>(pixels * partsPerInch / dpi, 0, INT_MAX / 2));
    };
    GridExtent extent{part(begin), part(std::int64_t{begin} + length)};
    extent.end = std::max(extent.end, extent.begin + 1);
    return extent;
}

std::vector<int> drawGridLines(const std::vector<GridExtent*>& extents) {
    struct Edge {
        int at;
        bool isBegin;
        GridExtent* extent;
    };
    std::vector<Edge> edges;
    for (GridExtent* extent : extents) {
        edges.push_back({extent->begin, true, extent});
        edges.push_back({extent->end, false, extent});
    }
    std::ranges::stable_sort(edges, [](const Edge& a, const Edge& b) {
        return a.at != b.at ? a.at < b.at : a.isBegin < b.isBegin;
    });

    std::vector<int> lines = {0};
    for (const Edge& edge : edges) {
        const int gap = edge.at - lines.back();
        const bool isNarrow = edge.extent->end - edge.extent->begin == 1;
        if (gap > 1 || (gap == 1 && !edge.isBegin && isNarrow)) lines.push_back(edge.at);
        (edge.isBegin ? edge.extent->first : edge.extent->last) = static_cast<int>(lines.size()) - 1;
    }
    return lines;
}

}  // namespace rowvane
