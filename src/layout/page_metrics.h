#pragma once

#include "layout/printer.h"
#include "platform/draw/geometry.h"

namespace rowvane {

// The page of a preview, with zoom and optional rulers. In screen pixels.
struct PageMetrics {
    Size sheet;  // without zoom and rulers
    Size ruler;  // the width of the vertical rulers, and the height of the horizontal ones
    Size extent;
    PageMargins margins;  // between the edges and the area inside the report's margins

    // In printer pixels, without the borders that the printer can't print on.
    DeviceFacts device;
    PageMargins paperMargins;
};

// Computes the page. If the preview has to fit into its window, this also updates the zoom. Without a
// printer, the paper size is Letter.
PageMetrics rvSetupPrintMetrics(RVInstance&, Size window);

// Returns whether page header and page footer leave no room for rows on the paper.
bool bandsExceedPage(RVInstance&);

}  // namespace rowvane
