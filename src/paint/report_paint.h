#pragma once

#include "paint/report_view.h"
#include "platform/draw/canvas.h"

namespace rowvane {

// Fills an area of the window with the colour behind the report.
void rvPaintBackground(const ReportView&, Canvas&, const Rect&);

// Everything that a control shows in an area of its window. While it prints, only the background.
void paintReport(ReportView&, Canvas&, const Rect& area);

// Have the marks of a row, and of the current row and cell, painted anew: when the row changes, and when the
// control gets or loses the focus.
void invalidateRowFocusIndicator(const ReportView&, std::int32_t row);
void invalidateCurrentRow(const ReportView&);

}  // namespace rowvane
