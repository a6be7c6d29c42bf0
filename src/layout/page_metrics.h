#pragma once

#include "layout/printer.h"
#include "platform/draw/geometry.h"

namespace rowvane {

// A sheet of the report's printer as a preview shows it: zoomed, with rulers around it when they are wanted.
// All in pixels of the screen.
struct PageMetrics {
    Size sheet;  // without zoom and rulers
    Size ruler;  // the width of those at the sides, the height of those above and below
    Size extent;
    PageMargins margins;  // from the edges of all this to the area inside the report's margins

    // In pixels of the printer, without those borders on which it can't draw.
    DeviceFacts device;
    PageMargins paperMargins;
};

// Where the preview is to fit into its window, its zoom is chosen anew. Without a printer the sheet is a
// letter.
PageMetrics rvSetupPrintMetrics(RVInstance&, Size window);

// Whether page header and footer leave no room for rows on the paper of the report's printer.
bool bandsExceedPage(RVInstance&);

}  // namespace rowvane
