#pragma once

#include "paint/report_view.h"

namespace rowvane {

// Returns how far a pane of a grid scrolls for one of the codes of scroll bars. If a column begins near the
// usual distance, the pane scrolls exactly to it.
int gridScrollStep(const ReportView&, Pane, int code, int usual);

}  // namespace rowvane
