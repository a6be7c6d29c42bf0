#pragma once

#include "paint/report_view.h"

namespace rowvane {

// How far a pane of a grid moves for one of the codes of scroll bars: so that a column begins at its edge,
// where one is near. `usual` is the step of other reports.
int gridScrollStep(const ReportView&, Pane, int code, int usual);

}  // namespace rowvane
