#pragma once

#include "core/types.h"
#include "platform/draw/image.h"

namespace rowvane {

// The flag bits of stored colours. The low bits hold a colour or, with systemColorFlag, its number on the
// desktop.
inline constexpr RVColor windowTextColor = 0x2000000, buttonFaceColor = 0x4000000,
                         systemColorFlag = 0x8000000, workspaceColor = 0x10000000,
                         transparentColor = 0x20000000;

constexpr bool isTransparent(RVColor color) {
    return (color & transparentColor) != 0;
}

// The colour to paint with; for a transparent one that of windows.
Color rvColorToRGB(RVColor);

}  // namespace rowvane
