#pragma once

#include "platform/draw/canvas.h"

namespace rowvane {

class RVBand;
struct ReportView;

// Paints the text of a band for a row, as it was laid out, with its upper left corner at this point. What
// lies outside of the area is left out. Implemented in richtext/.
void paintRichText(ReportView&, Canvas&, const RVBand&, std::int32_t row, Point corner, const Rect& area);

}  // namespace rowvane
