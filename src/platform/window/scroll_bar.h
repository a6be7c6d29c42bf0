#pragma once

#include "platform/window/window.h"

namespace rowvane {

// The distance of one notch in WM_MOUSEWHEEL, and the number of lines by which it scrolls.
inline constexpr int wheelNotch = 120, linesPerNotch = 3;

// The state of a scroll bar at the edge of a window (SB_HORZ, SB_VERT) or of a window of the class
// "SCROLLBAR" (SB_CTL).
struct ScrollInfo {
    int minimum = 0;
    int maximum = 0;
    int page = 0;  // size of the visible part of the range, which determines the length of the thumb
    int position = 0;

    // Returns the last possible position.
    int end() const;
    // Returns the position after a WM_HSCROLL or WM_VSCROLL with this code and thumb position.
    int after(int code, int thumb) const;
    bool operator==(const ScrollInfo&) const = default;
};

ScrollInfo scrollInfo(WindowHandle window, int bar);
// Sets the state, limits the position to the range, and returns the position. If everything is visible, a bar
// at the edge of a window is hidden by default until the range grows.
enum class EmptyBar : bool { Hide, Keep };
int setScrollInfo(WindowHandle window, int bar, const ScrollInfo& info, EmptyBar empty = EmptyBar::Hide);
int setScrollPosition(WindowHandle window, int bar, int position);

// SB_BOTH shows or hides both bars. The size of the client area changes, so the window receives WM_SIZE.
void showScrollBar(WindowHandle window, int bar, bool show);
bool isScrollBarShown(WindowHandle window, int bar);

}  // namespace rowvane
