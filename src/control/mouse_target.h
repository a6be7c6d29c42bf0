#pragma once

#include <cstdint>

#include "paint/report_view.h"
#include "platform/window/cursor.h"
#include "platform/window/window.h"

namespace rowvane {

// Where the mouse takes hold of something that can be moved or resized.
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
    ColumnHeading,  // of a grid whose columns may change places
};

// What the mouse would take at a point of a window, and the pointer that tells so.
struct MouseTarget {
    Cursor cursor;
    RVSizeHandle handle = RVSizeHandle::None;
    RVGob* object = nullptr;  // of a column in a grid its key
};
MouseTarget mouseTargetAt(const ReportView&, Point);

}  // namespace rowvane
