#pragma once

#include "platform/draw/system_table.h"
#include "platform/draw/text_layout.h"
#include "platform/window/window_paint.h"

namespace rowvane {

// How the standard controls look: flat areas with one light and one dark edge.
void drawRaised(Canvas& canvas, const Rect& box);
void drawSunken(Canvas& canvas, const Rect& box, Color inside);

enum class Arrow : std::uint8_t { Up, Down, Left, Right };
void drawArrow(Canvas& canvas, const Rect& box, Arrow direction, Color color);

// The colours that the parent wants for a control, after WM_CTLCOLOR… with these to begin with. False when
// the control is gone afterwards.
bool askColors(WindowHandle control, unsigned message, ControlColors& colors);

}  // namespace rowvane
