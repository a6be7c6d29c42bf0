#pragma once

#include <cstdint>
#include <optional>

#include "paint/report_view.h"

namespace rowvane {

class RVColumnGob;

// What lies at a point of a window.
struct HitPlace {
    RVBand* band = nullptr;  // none outside the window and where there are no rows
    RVGob* gob = nullptr;    // the topmost object; a group box only where nothing else is
    std::int32_t row = -1;   // that is shown there
    std::int64_t top = 0;    // of the band, in the layout where it scrolls with the rows
    bool onRowEdge = false;  // where a row can be resized
};

// The row becomes the evaluation row.
HitPlace rvHitTest(const ReportView&, Point);

// The row at a window's y: beside the rows the one that is nearest. -1 without rows.
std::int32_t rvRowAtWindowY(const ReportView&, int y);

// The cell at a point, when it can be entered: it takes part in the tab order and isn't protected, or is the
// current one anyway.
struct CellPlace {
    std::int32_t row = -1;
    RVColumnGob* column = nullptr;
};
std::optional<CellPlace> rvHitTestItem(const ReportView&, Point, const CellPlace& current = {});
// The button, sign or arrow at a point, if people may use it.
HotItem hotItemAt(const ReportView&, Point);
// The row at a point, -1 for none, and the column object on it.
CellPlace rvHitTestRowColumn(const ReportView&, Point);

}  // namespace rowvane
