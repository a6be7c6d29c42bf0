#include "platform/window/button_glyphs.h"

#include <algorithm>

#include "platform/draw/raster_canvas.h"
#include "platform/window/control_look.h"

namespace rowvane {

namespace {

constexpr int side = shrGetButtonGlyphSize();
constexpr Rect whole{0, 0, side, side};
constexpr Rect inner{1, 1, side - 1, side - 1};

void drawTick(Canvas& canvas, Color color) {
    for (int step = 0; step < 7; ++step) {
        const int x = 3 + step, y = 5 + (step < 3 ? step : 4 - step);
        canvas.fillRect({x, y, x + 1, y + 3}, {.color = color});
    }
}

}  // namespace

Image shrGetButtonGlyphBitmap(ButtonGlyph kind, GlyphState state, Color background, GlyphLook look) {
    const bool round = kind == ButtonGlyph::RadioButton;
    const bool sunken = look == GlyphLook::Sunken;
    RasterCanvas canvas({side, side}, background);
    const auto ring = [&](const Rect& box, int color) {
        const Pen pen{.color = GetSysColor(color)};
        const Brush inside{.color = GetSysColor(state == GlyphState::Third ? COLOR_3DLIGHT : COLOR_WINDOW)};
        round ? canvas.ellipse(box, pen, inside) : canvas.rectangle(box, pen, inside);
    };
    if (sunken) {
        ring(whole, COLOR_3DSHADOW);
        ring(inner, COLOR_3DDKSHADOW);
        // Light falls on the edges at the right and bottom.
        Region lit;
        for (int y = 0; y < side; ++y) lit.add(Rect{side - y, y, side, y + 1});
        CanvasState outside(canvas);
        canvas.clip(lit);
        ring(whole, COLOR_3DHILIGHT);
        ring(inner, COLOR_3DLIGHT);
    } else {
        ring(whole, COLOR_WINDOWTEXT);
    }
    if (state != GlyphState::Off) {
        const Color mark = GetSysColor(state == GlyphState::Third ? COLOR_3DSHADOW : COLOR_WINDOWTEXT);
        round ? canvas.ellipse({4, 4, 9, 9}, {.color = mark}, {.color = mark}) : drawTick(canvas, mark);
    }
    return canvas.image();
}

const Image& shrLoadTreeBoxBitmap(TreeBox box) {
    static const auto draw = [](TreeBox wanted) {
        RasterCanvas canvas({9, 9});
        canvas.rectangle({0, 0, 9, 9}, {.color = GetSysColor(COLOR_3DSHADOW)}, {});
        canvas.line({2, 4}, {7, 4}, {});
        if (wanted == TreeBox::Collapsed) canvas.line({4, 2}, {4, 7}, {});
        return canvas.image();
    };
    static const Image expanded = draw(TreeBox::Expanded), collapsed = draw(TreeBox::Collapsed);
    return box == TreeBox::Expanded ? expanded : collapsed;
}

void shrDrawDisabledArea(Canvas& canvas, const Rect& area) {
    const std::uint32_t face = pixelOf(GetSysColor(COLOR_BTNFACE));
    static const auto everySecond = std::make_shared<const Image>(Image{2, 2, {face, 0, 0, face}});
    canvas.fillRect(area, {.style = Brush::Style::Pattern, .pattern = everySecond});
}

void shrSpinDrawButtons(Canvas& canvas, const Rect& strip, Color background) {
    if (strip.isEmpty()) return;
    CanvasState outside(canvas);
    canvas.clip(strip);
    canvas.fillRect(strip, {.color = background});
    const int middle = strip.top + strip.height() / 2;
    const Rect up{strip.left, strip.top, strip.right, middle},
        down{strip.left, middle, strip.right, strip.bottom};
    drawRaised(canvas, up);
    drawArrow(canvas, up, Arrow::Up, GetSysColor(COLOR_BTNTEXT));
    drawRaised(canvas, down);
    drawArrow(canvas, down, Arrow::Down, GetSysColor(COLOR_BTNTEXT));
}

void shrCalendarDrawButton(Canvas& canvas, const Rect& strip, Color background) {
    if (strip.isEmpty()) return;
    CanvasState outside(canvas);
    canvas.clip(strip);
    canvas.fillRect(strip, {.color = background});
    const Rect button{strip.left + 1, strip.top + 1, strip.right - 1, strip.bottom - 1};
    drawRaised(canvas, button);
    drawArrow(canvas, button, Arrow::Down, GetSysColor(COLOR_BTNTEXT));
}

}  // namespace rowvane
