#pragma once

#include "core/attributes/colors.h"
#include "graph/model/graph_codes.h"

namespace rowvane {

// The colours and the fill of an element. Series take those of the graph until they get their own, points
// those of their series.
struct BGRAttributes {
    RVColor foreground = 0x000000;
    RVColor background = 0xFFFFFF;
    RVColor shade = 0x7F7F7F;  // of the sides in the dark
    int fill = 0;              // 0 solid, 1 to 6 a hatch

    bool operator==(const BGRAttributes&) const = default;
};

// A colour ready to be drawn: system colours turned into real ones, the flags kept so that they stay
// recognisable.
RVColor resolveColor(RVColor);
constexpr Color rgbOf(RVColor color) {
    return color & 0xFFFFFF;
}

// The colour that series and slices of pies get by their number, from 1; they come round again.
RVColor defaultSeriesColor(int number);
// The dark version of a colour.
constexpr RVColor shadeOf(RVColor color) {
    return (color >> 1 & 0x7F7F7F) | (color & 0xFF000000);
}

}  // namespace rowvane
