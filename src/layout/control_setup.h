#pragma once

#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

// Makes a compiled definition run: the rows that it brings along are sorted, filtered and grouped, and its
// owner can hear of everything. A control window does this when it is made, before it lays anything out; the
// control may have run without one until then.
void setUpControl(RVInstance&);
// The same for a control without a window. It shows no boxes and asks nothing.
void setUpDataStore(RVInstance&);

// A control window keeps its instance's number as its window data: the instance may go first. Null for any
// other window.
RVInstance* instanceOfWindow(WindowHandle);
// The innermost control in which a window lies, or that it is. Null for none.
RVInstance* instanceAround(WindowHandle);
void linkWindow(RVInstance&, WindowHandle);

}  // namespace rowvane
