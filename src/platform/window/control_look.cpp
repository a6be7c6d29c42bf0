#include "platform/window/control_look.h"

#include <algorithm>

namespace rowvane {

namespace {

// Returns a rounded rectangle whose outline is inside the box.
Path roundBox(const Rect& box, double radius, double line) {
    // Bézier control points at this share of the radius give a quarter of a circle.
    constexpr double straight = 0.5523;
    const double left = box.left + line / 2, top = box.top + line / 2, right = box.right - line / 2,
                 bottom = box.bottom - line / 2;
    const double rest = radius * (1 - straight);
    Path path;
    path.moveTo(left + radius, top);
    path.lineTo(right - radius, top);
    path.curveTo({right - rest, top}, {right, top + rest}, {right, top + radius});
    path.lineTo(right, bottom - radius);
    path.curveTo({right, bottom - rest}, {right - rest, bottom}, {right - radius, bottom});
    path.lineTo(left + radius, bottom);
    path.curveTo({left + rest, bottom}, {left, bottom - rest}, {left, bottom - radius});
    path.lineTo(left, top + radius);
    path.curveTo({left, top + rest}, {left + rest, top}, {left + radius, top});
    path.close();
    return path;
}

}  // namespace

void drawButton(Canvas& canvas, const Rect& box, ButtonLook look, std::optional<Color> face, double line) {
    if (box.width() < 2 || box.height() < 2) return;
    constexpr Color plain = 0xFDFDFD, pressed = 0xDCDCDC, faint = 0xCFCFCF;
    const double radius = std::min({3 * line, box.width() / 4.0, box.height() / 4.0});
    const Color edge = look == ButtonLook::Default    ? GetSysColor(COLOR_HIGHLIGHT)
                       : look == ButtonLook::Disabled ? faint
                                                      : GetSysColor(COLOR_BTNSHADOW);
    const Color usual = look == ButtonLook::Pressed    ? pressed
                        : look == ButtonLook::Disabled ? GetSysColor(COLOR_BTNFACE)
                                                       : plain;
    canvas.drawPath(roundBox(box, radius, line), {.width = line, .color = edge},
                    {.color = face.value_or(usual)});
}

void drawField(Canvas& canvas, const Rect& box, Color inside) {
    canvas.fillRect(box, {.color = inside});
    canvas.frameRect(box, {.color = GetSysColor(COLOR_BTNSHADOW)});
}

void drawArrow(Canvas& canvas, const Rect& box, Arrow direction, Color color, double line) {
    const double x = (box.left + box.right) / 2.0, y = (box.top + box.bottom) / 2.0;
    const bool isUpright = direction == Arrow::Up || direction == Arrow::Down;
    const bool isForward = direction == Arrow::Down || direction == Arrow::Right;
    const double half = std::min({3.5 * line, box.width() / 3.0, box.height() / 3.0}),
                 tip = isForward ? half / 2 : -half / 2;
    Path path;
    const auto point = [&](double across, double along) {
        return isUpright ? PathPoint{x + across, y + along} : PathPoint{x + along, y + across};
    };
    const PathPoint begin = point(-half, -tip), middle = point(0, tip), end = point(half, -tip);
    path.moveTo(begin.x, begin.y);
    path.lineTo(middle.x, middle.y);
    path.lineTo(end.x, end.y);
    canvas.drawPath(path, {.width = 1.5 * line, .color = color}, noBrush);
}

bool askColors(WindowHandle control, unsigned message, ControlColors& colors) {
    ControlColors wanted = colors;
    if (sendMessage(parentOf(control), message, reinterpret_cast<WParam>(&wanted), control.lParam())) {
        colors = wanted;
    }
    return isWindow(control);
}

}  // namespace rowvane
