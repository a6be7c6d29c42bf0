#pragma once

#include <cstdint>

#include "paint/report_view.h"
#include "platform/window/cursor.h"
#include "platform/window/window.h"

namespace rowvane {

// The part of an object that the mouse can drag.
enum class RVSizeHandle : std::uint8_t {
    None,
    Top,
    TopLeft,
    TopRight,
    Left,
    Right,
    Bottom,
    BottomLeft,
    BottomRight,
    Whole,    // the object itself, to move it
    RowEdge,  // the lower edge of a row
    ColumnEdge,
    ColumnHeading,  // of a grid in which columns can be reordered
};

// What the user can drag at a point of the window, and the mouse cursor for it.
struct MouseTarget {
    Cursor cursor;
    RVSizeHandle handle = RVSizeHandle::None;
    RVGob* object = nullptr;  // for a grid column, the object that identifies it
};
MouseTarget mouseTargetAt(const ReportView&, Point);

}  // namespace rowvane
