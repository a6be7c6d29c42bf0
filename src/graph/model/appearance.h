#pragma once

#include "core/attributes/colors.h"
#include "graph/model/graph_codes.h"

namespace rowvane {

// The colors and the fill of an element. By default, a series uses those of the graph, and a point those of
// its series.
struct BGRAttributes {
    RVColor foreground = 0x000000;
    RVColor background = 0xFFFFFF;
    RVColor shade = 0x7F7F7F;  // of the sides in the shade
    int fill = 0;              // 0: solid, 1 to 6: hatched

    bool operator==(const BGRAttributes&) const = default;
};

// Replaces a system color with its current value. The flags in the high byte remain, so that the color can
// still be recognized.
RVColor resolveColor(RVColor);
constexpr Color rgbOf(RVColor color) {
    return color & 0xFFFFFF;
}

// Returns the default color of a series or slice with this number, from 1. The colors repeat.
RVColor defaultSeriesColor(int number);
// Returns a darker version of a color.
constexpr RVColor shadeOf(RVColor color) {
    return (color >> 1 & 0x7F7F7F) | (color & 0xFF000000);
}

}  // namespace rowvane
