#include "platform/draw/glyph_mask.h"

#include <cairo.h>

#include <cmath>
#include <numbers>
#include <optional>
#include <unordered_map>

namespace rowvane {

namespace {

GlyphMask draw(const RealFont& font, const std::vector<cairo_glyph_t>& glyphs, double angle) {
    GlyphMask mask;
    cairo_scaled_font_t* outlines = font.cairoFont();
    if (!outlines || glyphs.empty()) return mask;
    const auto prepare = [&](cairo_surface_t* surface) {
        cairo_t* context = cairo_create(surface);
        cairo_set_scaled_font(context, outlines);
        cairo_rotate(context, angle);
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
    constexpr double longestSide = 32000;
    if (width <= 0 || height <= 0 || width > longestSide || height > longestSide) return mask;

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
        for (int row = 0; row < area.height(); ++row, pixels += cairo_image_surface_get_stride(surface)) {
            mask.cover.insert(mask.cover.end(), pixels, pixels + area.width());
        }
    }
    cairo_surface_destroy(surface);
    return mask;
}

}  // namespace

const GlyphMask& glyphMask(const RealFont& font, std::uint32_t glyph) {
    using Masks = std::vector<std::optional<GlyphMask>>;
    thread_local std::unordered_map<const RealFont*, Masks> known;
    thread_local const RealFont* lastFont = nullptr;
    thread_local Masks* masks = nullptr;
    if (lastFont != &font) {
        // A zoom makes fonts in every size: forget those that nobody may need again.
        constexpr std::size_t mostFonts = 64;
        if (known.size() >= mostFonts && !known.contains(&font)) known.clear();
        masks = &known[&font];
        lastFont = &font;
    }
    if (glyph >= masks->size()) masks->resize(glyph + 1);
    std::optional<GlyphMask>& mask = (*masks)[glyph];
    if (!mask) mask = draw(font, {{glyph, 0, 0}}, 0);
    return *mask;
}

GlyphMask turnedMask(const GlyphRun& run) {
    std::vector<cairo_glyph_t> glyphs;
    for (const Glyph& glyph : run.glyphs) glyphs.push_back({glyph.index, double(glyph.x), double(glyph.y)});
    return draw(*run.font, glyphs, -run.font->description().escapement * std::numbers::pi / 1800);
}

}  // namespace rowvane
