#pragma once

#include <cstdint>
#include <optional>

#include "paint/report_view.h"

namespace rowvane {

class RVColumnGob;

// The band, object and row at a point of a window.
struct HitPlace {
    RVBand* band = nullptr;  // null outside the window, and where there are no rows
    RVGob* gob = nullptr;    // the topmost object; a group box only if there is no other object
    std::int32_t row = -1;   // the row that is shown there
    std::int64_t top = 0;    // of the band, in the layout; 0 if the band doesn't scroll with the rows
    bool onRowEdge = false;  // the user can drag this edge to resize the row
};

// Returns what is at a point, evaluated for the row there.
HitPlace rvHitTest(const ReportView&, Point);

// Returns the row at a y coordinate of the window, or the nearest one. Returns -1 if there are no rows.
std::int32_t rvRowAtWindowY(const ReportView&, int y);

// Returns the cell at a point if the user can enter it: the column must be in the tab order and not
// protected. The current cell can always be entered again.
struct CellPlace {
    std::int32_t row = -1;
    RVColumnGob* column = nullptr;
};
std::optional<CellPlace> rvHitTestItem(const ReportView&, Point, const CellPlace& current = {});
// Returns the nearest point in an object of the row, such as the cell above the point. Ignores shapes.
// Returns the point itself if no object is near enough, or if the point is to the left of all objects.
Point nearestPointInObject(const ReportView&, Point);
// Returns the button, check box, radio button or arrow at a point if the user can click it.
HotItem hotItemAt(const ReportView&, Point);
// Returns the row at a point, or -1, and the object of the column there, if any.
CellPlace rvHitTestRowColumn(const ReportView&, Point);

}  // namespace rowvane
