#pragma once

#include <optional>

#include "platform/draw/system_table.h"
#include "platform/draw/text_layout.h"
#include "platform/window/window_paint.h"

namespace rowvane {

// The appearance of buttons, fields and lists in dialogs and cells: flat, with thin gray edges.
enum class ButtonLook : std::uint8_t { Usual, Default, Pressed, Disabled };
// `line` is the line width in pixels. It is greater than 1 on paper and in zoomed reports.
void drawButton(Canvas& canvas, const Rect& box, ButtonLook look = ButtonLook::Usual,
                std::optional<Color> face = {}, double line = 1);
void drawField(Canvas& canvas, const Rect& box, Color inside);

enum class Arrow : std::uint8_t { Up, Down, Left, Right };
void drawArrow(Canvas& canvas, const Rect& box, Arrow direction, Color color, double line = 1);

// Lets the parent change the colors of a control by sending it `message`, one of WM_CTLCOLOR…. `colors`
// contains the default colors. Returns false if the control no longer exists afterwards.
bool askColors(WindowHandle control, unsigned message, ControlColors& colors);

}  // namespace rowvane
