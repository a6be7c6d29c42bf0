/*
 * Draws a frame with the client's name in place of an embedded object.
 */
#include "platform/draw/ole_object.h"

#include "platform/draw/canvas.h"
#include "platform/draw/system_table.h"
#include "platform/draw/text_layout.h"

namespace rowvane {

void OleObject::draw(Canvas& canvas, const Rect& rectangle) {
    // Remembered even if nothing is drawn, so isHit() uses the latest position.
    place = rectangle;
    if (!canDraw()) return;
    canvas.frameRect(rectangle, {.color = GetSysColor(COLOR_BTNSHADOW)});
    CanvasState state(canvas);
    canvas.clip(rectangle);
    Rect area{rectangle.left + 2, rectangle.top + 2, rectangle.right - 2, rectangle.bottom - 2};
    // As tall on every device.
    int inch = canvas.device().dotsPerInchY;
    // A ninth of an inch is 8 points. The division truncates: 96 dots per inch give -10.
    const auto font = shrFontCreate({.height = -inch / 9, .face = u"Tahoma"}, canvas.fontSource());
    shrDrawText(canvas, {.font = font.get(), .color = GetSysColor(COLOR_GRAYTEXT)}, clientName, area,
                DT_CENTER | DT_VCENTER | DT_SINGLELINE | DT_NOPREFIX);
}

}  // namespace rowvane
