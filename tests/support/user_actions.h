#pragma once

#include <string_view>

#include "platform/window/dialogs.h"
#include "platform/window/input.h"

namespace rowvane {

// What the hands of people do most.
void typeKey(int virtualKey);
void click(WindowHandle window, Point inClient, MouseButton button = MouseButton::Left);
void doubleClick(WindowHandle window, Point inClient);
void drag(WindowHandle window, Point from, Point to);

// In a dialog. False, and it stays as it is, where people can't reach: what is hidden or disabled.
bool press(Dialog, int id);
bool type(Dialog, int id, std::u16string_view text);  // in place of what the field holds
bool choose(Dialog, int id, std::u16string_view item);

}  // namespace rowvane
