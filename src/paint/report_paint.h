#pragma once

#include "paint/report_view.h"
#include "platform/draw/canvas.h"

namespace rowvane {

// Fills an area of the window with the background color of the report.
void rvPaintBackground(const ReportView&, Canvas&, const Rect&);

// Paints an area of a control's window. During printing, paints only the background.
void paintReport(ReportView&, Canvas&, const Rect& area);

// Invalidate the marks of a row, or of the current row and cell. Must be called when another row becomes
// current, and when the control gets or loses the focus.
void invalidateRowFocusIndicator(const ReportView&, std::int32_t row);
void invalidateCurrentRow(const ReportView&);

}  // namespace rowvane
