/*
 * Draws glyphs with Cairo into masks that hold one byte of coverage per pixel. Masks of single
 * upright glyphs are kept in a cache for each thread, so they need no lock; a rotated run is drawn
 * as a whole on every call. Both ways share draw(), which measures the ink first and then
 * allocates just enough pixels.
 */
#include "platform/draw/glyph_mask.h"

#include <cairo.h>

#include <cmath>
#include <optional>
#include <unordered_map>

namespace rowvane {

namespace {

// The transformation from a font to a mask.
struct Place {
    double x = 0;
    double scale = 1;
    double angle = 0;
};

GlyphMask draw(const RealFont& font, const std::vector<cairo_glyph_t>& glyphs, const Place& place) {
    GlyphMask mask;
    cairo_scaled_font_t* outlines = font.cairoFont();
    if (!outlines || glyphs.empty()) return mask;
    // Used for measuring and drawing, so that the extents fit. Cairo applies the last
    // transformation first: glyphs are rotated, then scaled, then shifted by unscaled pixels.
    const auto prepare = [&](cairo_surface_t* surface) {
        cairo_t* context = cairo_create(surface);
        cairo_set_scaled_font(context, outlines);
        cairo_translate(context, place.x, 0);
        if (place.scale != 1) cairo_scale(context, place.scale, place.scale);
        if (place.angle != 0) cairo_rotate(context, place.angle);
        return context;
    };
    const int count = static_cast<int>(glyphs.size());

    cairo_surface_t* measuring = cairo_recording_surface_create(CAIRO_CONTENT_ALPHA, nullptr);
    cairo_t* context = prepare(measuring);
    cairo_show_glyphs(context, glyphs.data(), count);
    cairo_destroy(context);
    double x, y, width, height;
    cairo_recording_surface_ink_extents(measuring, &x, &y, &width, &height);
    cairo_surface_destroy(measuring);
    // Stays below the largest side of a Cairo image, 32767. Blank glyphs such as a space have no
    // ink and also give an empty mask.
    constexpr double longestSide = 32000;
    if (width <= 0 || height <= 0 || width > longestSide || height > longestSide) return mask;

    // Ink from 0.25 to 7.75 gives the edges -1 and 9, with a spare pixel on each side.
    const Rect area{static_cast<int>(std::floor(x)) - 1, static_cast<int>(std::floor(y)) - 1,
                    static_cast<int>(std::ceil(x + width)) + 1, static_cast<int>(std::ceil(y + height)) + 1};
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_A8, area.width(), area.height());
    cairo_surface_set_device_offset(surface, -area.left, -area.top);
    context = prepare(surface);
    cairo_show_glyphs(context, glyphs.data(), count);
    cairo_destroy(context);
    cairo_surface_flush(surface);
    if (const unsigned char* pixels = cairo_image_surface_get_data(surface)) {
        mask.area = area;
        // Cairo may pad its rows; the rows of the mask follow each other directly.
        for (int row = 0; row < area.height(); ++row, pixels += cairo_image_surface_get_stride(surface)) {
            mask.cover.insert(mask.cover.end(), pixels, pixels + area.width());
        }
    }
    cairo_surface_destroy(surface);
    return mask;
}

}  // namespace

// The reference is valid only until the next call on this thread, which may resize or clear the
// cache.
const GlyphMask& glyphMask(const RealFont& font, std::uint32_t glyph, double scale, int quarter) {
    using Masks = std::vector<std::optional<GlyphMask>>;
    struct Known {
        std::uint64_t font = 0;  // RealFont::number()
        double scale = 0;
        Masks masks;
    };
    thread_local std::unordered_map<std::uint64_t, Known> known;
    thread_local Known* last = nullptr;
    if (!last || last->font != font.number() || last->scale != scale) {
        // Zooming creates fonts of many sizes. Limit the memory for those that aren't needed any more.
        constexpr std::size_t mostFonts = 64;
        if (known.size() >= mostFonts && !known.contains(font.number())) known.clear();
        last = &known[font.number()];
        // Keeps one scale per font. A new entry has scale 0, so it is also initialized here.
        if (last->scale != scale) *last = {font.number(), scale, {}};
    }
    const std::size_t place = std::size_t{glyph} * pixelQuarters + static_cast<std::size_t>(quarter);
    if (place >= last->masks.size()) last->masks.resize(place + 1);
    std::optional<GlyphMask>& mask = last->masks[place];
    // An empty mask counts as a value too, so blank glyphs aren't drawn again.
    if (!mask) mask = draw(font, {{glyph, 0, 0}}, {.x = double(quarter) / pixelQuarters, .scale = scale});
    return *mask;
}

GlyphMask turnedMask(const GlyphRun& run, double scale) {
    std::vector<cairo_glyph_t> glyphs;
    for (const Glyph& glyph : run.glyphs) glyphs.push_back({glyph.index, double(glyph.x), double(glyph.y)});
    // Font angles are counterclockwise, but Cairo's are clockwise when y points down.
    return draw(*run.font, glyphs, {.scale = scale, .angle = -run.font->angle()});
}

}  // namespace rowvane
