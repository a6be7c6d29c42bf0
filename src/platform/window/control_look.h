#pragma once

#include <optional>

#include "platform/draw/system_table.h"
#include "platform/draw/text_layout.h"
#include "platform/window/window_paint.h"

namespace rowvane {

// How buttons, fields and lists look in dialogs and in cells: flat, with thin gray edges.
enum class ButtonLook : std::uint8_t { Usual, Default, Pressed, Disabled };
// On paper and in zoomed reports a line is so many pixels wide.
void drawButton(Canvas& canvas, const Rect& box, ButtonLook look = ButtonLook::Usual,
                std::optional<Color> face = {}, double line = 1);
void drawField(Canvas& canvas, const Rect& box, Color inside);

enum class Arrow : std::uint8_t { Up, Down, Left, Right };
void drawArrow(Canvas& canvas, const Rect& box, Arrow direction, Color color, double line = 1);

// The colours that the parent wants for a control, after WM_CTLCOLOR… with these to begin with. False when
// the control is gone afterwards.
bool askColors(WindowHandle control, unsigned message, ControlColors& colors);

}  // namespace rowvane
