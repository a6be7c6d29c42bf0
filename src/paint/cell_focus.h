#pragma once

#include <optional>

#include "paint/report_view.h"

namespace rowvane {

class RVPaintContext;

// Returns whether the report or an editor in it has the keyboard focus.
bool hasFocus(const RVInstance&);

// Returns the focus rectangle around the editable part of the current cell. Returns nothing if this cell
// shows no focus.
std::optional<Rect> currentCellFocusRect(const ReportView&, RVPaintContext&, Pane);

}  // namespace rowvane
