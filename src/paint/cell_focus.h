#pragma once

#include <optional>

#include "paint/report_view.h"

namespace rowvane {

class RVPaintContext;

// Whether keys go to the report or to an editor in it.
bool hasFocus(const RVInstance&);

// The frame around what the current cell would edit; none where nothing shows the focus.
std::optional<Rect> currentCellFocusRect(const ReportView&, RVPaintContext&, Pane);

}  // namespace rowvane
