#pragma once

#include <array>

#include "control/scroll_position.h"
#include "paint/report_view.h"
#include "platform/window/window.h"

namespace rowvane {

class RVRowvaneCtrl;

// The scroll bars of a control. Which bars it has depends on its window style. The range of the thumb is the
// same for all reports, however long they are.

// Adapts the scroll bars to the content of the window. Showing or hiding a bar changes the size of the
// window.
void updateScrollBars(RVRowvaneCtrl&);

// The scroll bars of a control whose window can be split. They are windows of their own: one below each pane,
// and one next to the rows. The user splits the window by dragging a small box between them.
class SplitScrollBars {
 public:
    // Creates and places the bars, or removes them, depending on the style of the window. Returns false if
    // the control has no such bars.
    bool update(RVRowvaneCtrl&);
    Pane paneOf(WindowHandle bar) const;
    // Returns the size that remains for the report.
    Size roomIn(Size client) const;

    // Returns whether the point is on the box that the user drags to split the window.
    bool isOnBox(Point at) const { return pieces_[Box].place.contains(at); }

 private:
    struct Piece {
        WindowHandle window;
        Rect place;  // empty if it is hidden
    };
    enum Name { LeftBar, RightBar, VerticalBar, Box, Corner, Count };

    void show(Name, const Rect&);

    std::array<Piece, Count> pieces_;
};

// Scroll the report as WM_HSCROLL and WM_VSCROLL request. Rows move as a whole.
void scrollAcross(RVRowvaneCtrl&, Pane, int code, int thumb);
void scrollDown(RVRowvaneCtrl&, int code, int thumb);
// Scrolls by one notch of the mouse wheel: some lines, but at most one page.
void scrollByNotch(RVRowvaneCtrl&, Way);

}  // namespace rowvane
