#pragma once

#include "layout/page_metrics.h"
#include "platform/draw/canvas.h"

namespace rowvane {

class RVInstance;

// What surrounds the printed page in a preview: the edge of the sheet, its margins, and rulers with a mark
// for each margin. The corner is that of all this in the window.
void drawSheet(const RVInstance&, const PageMetrics&, Canvas&, Point corner);
void drawMargins(const RVInstance&, const PageMetrics&, Canvas&, Point corner);

}  // namespace rowvane
