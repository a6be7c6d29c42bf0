#pragma once

#include <cstdint>
#include <vector>

#include "platform/draw/font.h"
#include "platform/draw/geometry.h"

namespace rowvane {

// How much of each pixel a glyph covers, seen from its origin.
struct GlyphMask {
    Rect area;
    std::vector<std::uint8_t> cover;  // row by row

    const std::uint8_t* row(int y) const {
        return cover.data() + static_cast<std::size_t>(y - area.top) * area.width();
    }
};

// Drawn once for each thread. On screens texts stand on whole pixels. On smaller pictures of pages they begin
// in one of the quarters of a pixel, or their letters would stand unevenly. Good until the next call.
inline constexpr int pixelQuarters = 4;
const GlyphMask& glyphMask(const RealFont& font, std::uint32_t glyph, double scale = 1, int quarter = 0);

// A whole run, turned by the font's escapement.
GlyphMask turnedMask(const GlyphRun& run, double scale = 1);

}  // namespace rowvane
