#pragma once

#include <string_view>

#include "platform/window/dialogs.h"
#include "platform/window/input.h"

namespace rowvane {

// Simulates the keyboard and the mouse.
void typeKey(int virtualKey);
void click(WindowHandle window, Point inClient, MouseButton button = MouseButton::Left);
void doubleClick(WindowHandle window, Point inClient);
void drag(WindowHandle window, Point from, Point to);

// Simulates the user in a dialog. Returns false and changes nothing if the item is hidden or disabled.
bool press(Dialog, int id);
bool type(Dialog, int id, std::u16string_view text);  // replaces the text of the field
bool choose(Dialog, int id, std::u16string_view item);

}  // namespace rowvane
