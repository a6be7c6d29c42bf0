#pragma once

#include "platform/draw/canvas.h"
#include "platform/result.h"

namespace rowvane {

class RVBand;
class RVInstance;
struct ReportView;

// Reports in the rich-text style, implemented in richtext/.

// Fails when the document can't be read, and tells which of its fields nobody can fill.
Status beginPrintingRichText(RVInstance&);

// Paints the text of a band for a row, as it was laid out, with its upper left corner at this point. What
// lies outside of the area is left out.
void paintRichText(ReportView&, Canvas&, const RVBand&, std::int32_t row, Point corner, const Rect& area);

}  // namespace rowvane
