#pragma once

#include "platform/window/window.h"

namespace rowvane {

// A scroll bar at the edge of a window (SB_HORZ, SB_VERT) or a window of the class "SCROLLBAR" (SB_CTL).
struct ScrollInfo {
    int minimum = 0;
    int maximum = 0;
    int page = 0;  // how much of the range is seen at once: the length of the thumb
    int position = 0;

    // The thumb's last position.
    int end() const;
    // Where a WM_HSCROLL or WM_VSCROLL with this code and thumb leads.
    int after(int code, int thumb) const;
    bool operator==(const ScrollInfo&) const = default;
};

ScrollInfo scrollInfo(WindowHandle window, int bar);
// Answers the position, which is kept within the range. An edge without anything to scroll loses its bar and
// gets it back with the next range.
enum class EmptyBar : bool { Hide, Keep };
int setScrollInfo(WindowHandle window, int bar, const ScrollInfo& info, EmptyBar empty = EmptyBar::Hide);
int setScrollPosition(WindowHandle window, int bar, int position);

// SB_BOTH for both edges. A shown or hidden edge changes the client area: WM_SIZE.
void showScrollBar(WindowHandle window, int bar, bool show);
bool isScrollBarShown(WindowHandle window, int bar);

}  // namespace rowvane
