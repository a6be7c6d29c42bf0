#include "platform/window/control_look.h"

namespace rowvane {

namespace {

void drawEdges(Canvas& canvas, const Rect& box, Color leftTop, Color rightBottom) {
    canvas.fillRect({box.left, box.top, box.right, box.top + 1}, {.color = leftTop});
    canvas.fillRect({box.left, box.top, box.left + 1, box.bottom}, {.color = leftTop});
    canvas.fillRect({box.left, box.bottom - 1, box.right, box.bottom}, {.color = rightBottom});
    canvas.fillRect({box.right - 1, box.top, box.right, box.bottom}, {.color = rightBottom});
}

}  // namespace

void drawRaised(Canvas& canvas, const Rect& box) {
    canvas.fillRect(box, {.color = GetSysColor(COLOR_BTNFACE)});
    drawEdges(canvas, box, GetSysColor(COLOR_BTNHIGHLIGHT), GetSysColor(COLOR_BTNSHADOW));
}

void drawSunken(Canvas& canvas, const Rect& box, Color inside) {
    canvas.fillRect(box, {.color = inside});
    drawEdges(canvas, box, GetSysColor(COLOR_BTNSHADOW), GetSysColor(COLOR_BTNHIGHLIGHT));
}

void drawArrow(Canvas& canvas, const Rect& box, Arrow direction, Color color) {
    int x = (box.left + box.right) / 2, y = (box.top + box.bottom) / 2;
    bool upright = direction == Arrow::Up || direction == Arrow::Down;
    bool forwards = direction == Arrow::Down || direction == Arrow::Right;
    constexpr int lines = 4;
    for (int line = 0; line < lines; ++line) {
        int along = forwards ? lines / 2 - 1 - line : line - lines / 2;
        canvas.fillRect(upright ? Rect{x - line, y + along, x + line + 1, y + along + 1}
                                : Rect{x + along, y - line, x + along + 1, y + line + 1},
                        {.color = color});
    }
}

bool askColors(WindowHandle control, unsigned message, ControlColors& colors) {
    ControlColors wanted = colors;
    if (sendMessage(parentOf(control), message, reinterpret_cast<WParam>(&wanted), control.lParam())) {
        colors = wanted;
    }
    return isWindow(control);
}

}  // namespace rowvane
