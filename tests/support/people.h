#pragma once

#include "platform/window/input.h"

namespace rowvane {

// What the hands of people do most.
void typeKey(int virtualKey);
void click(WindowHandle window, Point inClient, MouseButton button = MouseButton::Left);
void doubleClick(WindowHandle window, Point inClient);
void drag(WindowHandle window, Point from, Point to);

}  // namespace rowvane
