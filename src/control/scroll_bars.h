#pragma once

#include <array>

#include "control/scroll_position.h"
#include "paint/report_view.h"
#include "platform/window/window.h"

namespace rowvane {

class RVRowvaneCtrl;

// The bars at the edges of a control's window, as far as its style has them. However long the report is, a
// thumb travels over the same range.

// Brings them in line with what the window shows. Bars that come or go change the window's size.
void updateScrollBars(RVRowvaneCtrl&);

// The bars of a control that people may split: windows of their own, one below each pane and one beside the
// rows, with the box from which the split is dragged.
class SplitScrollBars {
 public:
    // Makes and places them, or removes them, as the control's style asks. False for a control without them.
    bool update(RVRowvaneCtrl&);
    Pane paneOf(WindowHandle bar) const;
    // What is left inside them of a window.
    Size roomIn(Size client) const;

    // The box from which the split is dragged.
    bool isOnBox(Point at) const { return pieces_[Box].place.contains(at); }

 private:
    struct Piece {
        WindowHandle window;
        Rect place;  // empty: not shown
    };
    enum Name { LeftBar, RightBar, VerticalBar, Box, Corner, Count };

    void show(Name, const Rect&);

    std::array<Piece, Count> pieces_;
};

// Moves the window over the report as WM_HSCROLL and WM_VSCROLL ask for it, by whole rows where rows scroll.
void scrollAcross(RVRowvaneCtrl&, Pane, int code, int thumb);
void scrollDown(RVRowvaneCtrl&, int code, int thumb);
// What a notch of the wheel does: some lines, but no more than a page.
void turnNotch(RVRowvaneCtrl&, Way);

}  // namespace rowvane
