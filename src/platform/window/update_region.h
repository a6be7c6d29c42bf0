#pragma once

#include "platform/draw/region.h"
#include "platform/window/window.h"

// The parts of a window that have to be painted, in client coordinates. The window receives WM_PAINT for them
// when the message queue is empty, or immediately by updateWindow.
namespace rowvane {

enum class Erase : bool { No, Yes };

// Has no effect while a window is hidden or its redraw is disabled. When a window is shown, it becomes
// completely invalid.
void invalidateWindow(WindowHandle window, Erase erase);
void invalidateRect(WindowHandle window, const Rect& area, Erase erase);
void validateWindow(WindowHandle window);
void validateRect(WindowHandle window, const Rect& area);
Region updateRegion(WindowHandle window);
// Has no effect while the window is being painted. Parts that are still invalid are painted later.
void updateWindow(WindowHandle window);

}  // namespace rowvane
