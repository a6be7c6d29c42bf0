#pragma once

#include "platform/draw/region.h"
#include "platform/window/window.h"

// Which parts of a window want to be painted, in client coordinates and exact to the pixel. WM_PAINT comes
// for them when the queue is empty, or at once with updateWindow.
namespace rowvane {

enum class Erase : bool { No, Yes };

// Nothing gathers while a window is hidden or its redraw is off; a window that appears is invalid as a whole.
void invalidateWindow(WindowHandle window, Erase erase);
void invalidateRect(WindowHandle window, const Rect& area, Erase erase);
void validateWindow(WindowHandle window);
void validateRect(WindowHandle window, const Rect& area);
Region updateRegion(WindowHandle window);
// While the window is painted nothing happens: what is invalid then comes afterwards.
void updateWindow(WindowHandle window);

}  // namespace rowvane
