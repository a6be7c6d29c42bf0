#pragma once

#include "platform/draw/canvas.h"

namespace rowvane {

class RVDocumentGob;
struct ReportView;

// Paints the embedded document that an object shows in the evaluation row. Implemented in documents/.
void paintDocument(ReportView&, RVDocumentGob&, Canvas&, const Rect& place);

}  // namespace rowvane
