#include "platform/window/button_glyphs.h"

#include <algorithm>

#include "platform/draw/raster_canvas.h"
#include "platform/window/control_look.h"

namespace rowvane {

namespace {

void drawMark(Canvas& canvas, const Rect& box, ButtonGlyph kind, GlyphState state, Color color) {
    const double x = box.left, y = box.top, unit = box.width() / 13.0;
    Path mark;
    if (kind == ButtonGlyph::RadioButton) {
        mark.ellipse({x + 6.5 * unit, y + 6.5 * unit}, 2.75 * unit, 2.75 * unit);
        return canvas.drawPath(mark, {}, {.color = color});
    }
    if (state == GlyphState::Third) {  // undetermined
        mark.rectangle(x + 3 * unit, y + 5.5 * unit, x + 10 * unit, y + 7.5 * unit);
        return canvas.drawPath(mark, {}, {.color = color});
    }
    mark.moveTo(x + 3 * unit, y + 6.5 * unit);
    mark.lineTo(x + 5.5 * unit, y + 9 * unit);
    mark.lineTo(x + 10 * unit, y + 4 * unit);
    canvas.drawPath(mark, {.width = 1.75 * unit, .color = color}, noBrush);
}

}  // namespace

void shrDrawButtonGlyph(Canvas& canvas, Point corner, ButtonGlyph kind, GlyphState state, GlyphStyle look) {
    constexpr int side = shrGetButtonGlyphSize();
    const Rect box{corner.x, corner.y, corner.x + side, corner.y + side};
    const Color edge = GetSysColor(look == GlyphStyle::Hot      ? COLOR_HIGHLIGHT
                                   : look == GlyphStyle::Sunken ? COLOR_3DSHADOW
                                                                : COLOR_WINDOWTEXT);
    Path outline;
    if (kind == ButtonGlyph::RadioButton)
        outline.ellipse({box.left + side / 2.0, box.top + side / 2.0}, side / 2.0 - 0.5, side / 2.0 - 0.5);
    else
        outline.rectangle(box.left + 0.5, box.top + 0.5, box.right - 0.5, box.bottom - 0.5);
    canvas.drawPath(outline, {.width = 1, .color = edge}, {.color = GetSysColor(COLOR_WINDOW)});
    if (state != GlyphState::Off)
        drawMark(canvas, box, kind, state,
                 GetSysColor(state == GlyphState::Third ? COLOR_3DSHADOW : COLOR_WINDOWTEXT));
}

void shrDrawTreeBox(Canvas& canvas, const Rect& box, TreeBox state) {
    canvas.rectangle(box, {.color = GetSysColor(COLOR_3DSHADOW)}, {});
    const int line = std::max(box.width() / 9, 1), inset = box.width() * 2 / 9;
    const int x = (box.left + box.right - line) / 2, y = (box.top + box.bottom - line) / 2;
    canvas.fillRect({box.left + inset, y, box.right - inset, y + line},
                    {.color = GetSysColor(COLOR_WINDOWTEXT)});
    if (state == TreeBox::Collapsed)
        canvas.fillRect({x, box.top + inset, x + line, box.bottom - inset},
                        {.color = GetSysColor(COLOR_WINDOWTEXT)});
}

void shrDrawDisabledArea(Canvas& canvas, const Rect& area) {
    const std::uint32_t face = pixelOf(GetSysColor(COLOR_BTNFACE));
    static const auto everySecond = std::make_shared<const Image>(Image{2, 2, {face, 0, 0, face}});
    canvas.fillRect(area, {.style = Brush::Style::Pattern, .pattern = everySecond});
}

void shrSpinDrawButtons(Canvas& canvas, const Rect& strip, Color background, double factor) {
    if (strip.isEmpty()) return;
    CanvasState outside(canvas);
    canvas.clip(strip);
    canvas.fillRect(strip, {.color = background});
    const int middle = strip.top + strip.height() / 2;
    const Rect up{strip.left, strip.top, strip.right, middle},
        down{strip.left, middle, strip.right, strip.bottom};
    drawArrow(canvas, up, Arrow::Up, GetSysColor(COLOR_3DDKSHADOW), factor);
    drawArrow(canvas, down, Arrow::Down, GetSysColor(COLOR_3DDKSHADOW), factor);
}

void shrCalendarDrawButton(Canvas& canvas, const Rect& strip, Color background, double factor) {
    if (strip.isEmpty()) return;
    CanvasState outside(canvas);
    canvas.clip(strip);
    canvas.fillRect(strip, {.color = background});
    drawArrow(canvas, strip, Arrow::Down, GetSysColor(COLOR_3DDKSHADOW), factor);
}

}  // namespace rowvane
