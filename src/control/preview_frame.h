#pragma once

#include "layout/page_metrics.h"
#include "platform/draw/canvas.h"

namespace rowvane {

class RVInstance;

// These functions draw what surrounds the printed page in a preview: the edges of the sheet with its rulers,
// and the margins with a mark on each ruler. `corner` is the upper left corner of all this in the window.
void drawSheet(const RVInstance&, const PageMetrics&, Canvas&, Point corner);
void drawMargins(const RVInstance&, const PageMetrics&, Canvas&, Point corner);

}  // namespace rowvane
