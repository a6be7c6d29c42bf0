#pragma once

#include <cstdint>
#include <vector>

#include "platform/draw/font.h"
#include "platform/draw/geometry.h"

namespace rowvane {

// The coverage of each pixel by a glyph, relative to the origin of the glyph.
struct GlyphMask {
    Rect area;
    std::vector<std::uint8_t> cover;  // row by row

    const std::uint8_t* row(int y) const {
        return cover.data() + static_cast<std::size_t>(y - area.top) * area.width();
    }
};

// Returns the mask of a glyph, which stays valid until the next call in this thread. Masks are drawn once for
// each thread. On screens, glyphs begin at whole pixels. On scaled pictures of pages, they begin at quarters
// of a pixel (`quarter`), because otherwise the distances between letters would be uneven.
inline constexpr int pixelQuarters = 4;
const GlyphMask& glyphMask(const RealFont& font, std::uint32_t glyph, double scale = 1, int quarter = 0);

// Returns the mask of a complete run, rotated by the escapement of the font.
GlyphMask turnedMask(const GlyphRun& run, double scale = 1);

}  // namespace rowvane
