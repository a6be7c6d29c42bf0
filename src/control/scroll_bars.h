#pragma once

#include "control/report_view.h"

namespace rowvane {

class RVRowvaneCtrl;

// The bars at the edges of a control's window, as far as its style has them. However long the report is, a
// thumb travels over the same range.

// Brings them in line with what the window shows. Bars that come or go change the window's size.
void updateScrollBars(RVRowvaneCtrl&);

// Moves the window over the report as WM_HSCROLL and WM_VSCROLL ask for it, by whole rows where rows scroll.
void scrollAcross(RVRowvaneCtrl&, int code, int thumb);
void scrollDown(RVRowvaneCtrl&, int code, int thumb);

}  // namespace rowvane
