// Measures painting a screen full of cells: backgrounds, lines and text, with clipping for each cell. For
// comparison, the same glyphs are drawn with cairo alone.

#include <benchmark/benchmark.h>
#include <cairo.h>

#include <string>
#include <vector>

#include "platform/draw/raster_canvas.h"
#include "platform/draw/text_layout.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr int rows = 48;
constexpr int columns = 8;
constexpr Size cell{128, 16};
constexpr Size screen{columns * cell.width, rows* cell.height};

const RealFont& cellFont() {
    return *shrFontCreate({.height = -11, .face = u"Arial"});
}

std::vector<std::u16string> texts() {
    std::vector<std::u16string> made;
    for (int i = 0; i < rows * columns; ++i) made.push_back(fromUtf8("Item " + std::to_string(i * 37)));
    return made;
}

void paintCells(benchmark::State& state) {
    const auto content = texts();
    RasterCanvas canvas(screen);
    const TextStyle style{.font = &cellFont()};
    for (auto _ : state) {
        auto text = content.begin();
        for (int y = 0; y < screen.height; y += cell.height) {
            for (int x = 0; x < screen.width; x += cell.width) {
                Rect place{x, y, x + cell.width, y + cell.height};
                CanvasState outside(canvas);
                canvas.clip(place);
                canvas.fillRect(place, {.color = 0xFFFFFF});
                canvas.line({x, y + cell.height - 1}, {x + cell.width, y + cell.height - 1}, {});
                shrDrawText(canvas, style, *text++, place, DT_SINGLELINE | DT_NOPREFIX);
            }
        }
    }
    state.SetItemsProcessed(state.iterations() * rows * columns);
}
BENCHMARK(paintCells)->Unit(benchmark::kMillisecond);

void cairoGlyphs(benchmark::State& state) {
    const auto content = texts();
    cairo_surface_t* surface = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, screen.width, screen.height);
    cairo_t* context = cairo_create(surface);
    cairo_set_scaled_font(context, cellFont().cairoFont());
    std::vector<cairo_glyph_t> glyphs;
    for (auto _ : state) {
        cairo_set_source_rgb(context, 1, 1, 1);
        cairo_paint(context);
        cairo_set_source_rgb(context, 0, 0, 0);
        auto text = content.begin();
        for (int y = 0; y < screen.height; y += cell.height) {
            for (int x = 0; x < screen.width; x += cell.width) {
                glyphs.clear();
                double at = x;
                for (char16_t unit : *text++) {
                    const CharGlyph& glyph = cellFont().glyph(unit);
                    glyphs.push_back({glyph.index, at, y + 12.0});
                    at += glyph.advance;
                }
                cairo_show_glyphs(context, glyphs.data(), static_cast<int>(glyphs.size()));
            }
        }
    }
    state.SetItemsProcessed(state.iterations() * rows * columns);
    cairo_destroy(context);
    cairo_surface_destroy(surface);
}
BENCHMARK(cairoGlyphs)->Unit(benchmark::kMillisecond);

}  // namespace

}  // namespace rowvane
