#pragma once

#include "core/types.h"
#include "platform/draw/image.h"

namespace rowvane {

// The flag bits of stored colors. The low bits contain a color, or the number of a system color if
// systemColorFlag is set.
inline constexpr RVColor windowTextColor = 0x2000000, buttonFaceColor = 0x4000000,
                         systemColorFlag = 0x8000000, workspaceColor = 0x10000000,
                         transparentColor = 0x20000000;

constexpr bool isTransparent(RVColor color) {
    return (color & transparentColor) != 0;
}

// Returns the color for painting. For transparentColor, this is the window color.
Color rvColorToRGB(RVColor);

}  // namespace rowvane
