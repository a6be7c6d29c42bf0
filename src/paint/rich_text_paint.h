#pragma once

#include "platform/draw/canvas.h"
#include "platform/result.h"

namespace rowvane {

class RVBand;
class RVInstance;
struct ReportView;

// These functions paint reports in the rich-text style. Implemented in richtext/.

// Reads the document of the report. Fails if it can't be read. Adds fields without a value to the message
// text of the control.
Status beginPrintingRichText(RVInstance&);

// Paints the text of a band for a row, with its upper left corner at this point. Only the part within the
// area is painted.
void paintRichText(ReportView&, Canvas&, const RVBand&, std::int32_t row, Point corner, const Rect& area);

}  // namespace rowvane
