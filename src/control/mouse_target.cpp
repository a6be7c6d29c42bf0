#include "control/mouse_target.h"

#include <algorithm>

#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "expr/pointer.h"
#include "layout/report_root.h"
#include "paint/hit_test.h"

namespace rowvane {

namespace {

// The first two cursors are pictures of the library, the others are system cursors.
constexpr int columnEdgeCursor = 3, rowEdgeCursor = 5, upLeftCursor = 32642, upRightCursor = 32643,
              acrossCursor = 32644, upCursor = 32645;

int cursorOf(RVSizeHandle handle) {
    switch (handle) {
        case RVSizeHandle::Top:
        case RVSizeHandle::Bottom:
            return upCursor;
        case RVSizeHandle::TopLeft:
        case RVSizeHandle::BottomRight:
            return upLeftCursor;
        case RVSizeHandle::TopRight:
        case RVSizeHandle::BottomLeft:
            return upRightCursor;
        case RVSizeHandle::Left:
        case RVSizeHandle::Right:
            return acrossCursor;
        default:
            return 0;
    }
}

// Returns the handle at a point around an object. There is none inside the object.
RVSizeHandle handleAt(const Rect& object, Point at) {
    using Handle = RVSizeHandle;
    // Returns 0 before the range, 1 inside it, and 2 after it.
    auto side = [](int value, int begin, int end) { return value < begin ? 0 : value < end ? 1 : 2; };
    const int across = side(at.x, object.left, object.right), down = side(at.y, object.top, object.bottom);
    if (across == 1 && down == 1) return Handle::None;
    const int column = across != 1 ? across
                                   : side(at.x, object.left + GetSystemMetrics(SM_CXSIZE),
                                          std::max(object.right - GetSystemMetrics(SM_CXSIZE), object.left));
    const int row = down != 1 ? down
                              : side(at.y, object.top + GetSystemMetrics(SM_CYSIZE),
                                     std::max(object.bottom - GetSystemMetrics(SM_CYSIZE), object.top));
    constexpr Handle handles[3][3] = {{Handle::TopLeft, Handle::Top, Handle::TopRight},
                                      {Handle::Left, Handle::None, Handle::Right},
                                      {Handle::BottomLeft, Handle::Bottom, Handle::BottomRight}};
    return handles[row][column];
}

// Returns the grid column at a point of the page header: its right edge, or the column itself.
MouseTarget columnAt(const ReportView& view, Point at) {
    constexpr int reach = GetSystemMetrics(SM_CXFRAME);
    RVInstance& instance = view.instance;
    const auto* root = dynamic_cast<const RVReportRoot*>(instance.root.get());
    if (!root || !hasGridLines(instance, GridLinesOn::Screen) || view.frame().headers.empty()) return {};
    const int inReport = at.y - view.origin.y;
    if (inReport < view.frame().headers.front().top || inReport >= view.frame().headers.back().bottom())
        return {};
    RVGob *edge = nullptr, *inside = nullptr;
    for (const RVGridColumnOrder::Column& column : root->gridColumns.columns()) {
        const int end = rvLayoutToWindowX(view, paneAt(view, at.x),
                                          column.key->x(instance) + column.key->width(instance));
        // To the right of the shared edge, the user can widen a hidden column again.
        const bool isHidden = column.key->width(instance) <= 0;
        if (at.x >= end - reach && at.x < end + reach && (!edge || (isHidden && at.x >= end)))
            edge = column.key;
        if (at.x < end && at.x >= end - column.key->width(instance)) inside = column.key;
    }
    if (edge) return {.cursor = {.id = columnEdgeCursor}, .handle = RVSizeHandle::ColumnEdge, .object = edge};
    if (inside && instance.gridColumnMove) return {.handle = RVSizeHandle::ColumnHeading, .object = inside};
    return {};
}

Cursor pointerOf(const RVInstance& instance, const RVAttribute& pointer) {
    return pointer ? rvExprEvalPointerAttr(instance, pointer) : Cursor();
}

MouseTarget objectTarget(const ReportView& view, Point at) {
    const RVInstance& instance = view.instance;
    const HitPlace place = rvHitTest(view, at);
    const AtRow onRow(view.instance, place.row);
    if (place.onRowEdge) return {.cursor = {.id = rowEdgeCursor}, .handle = RVSizeHandle::RowEdge};
    MouseTarget target{.object = place.gob};
    if (place.gob && place.gob->resizeable) {
        Rect rect = rvGobRect(view, *place.gob, place.row, paneAt(view, at.x));
        // Extend thin lines, so that the user can grab their handles.
        constexpr int reach = GetSystemMetrics(SM_CXFRAME);
        const bool isLine = place.gob->kind() == RVGobKind::Line;
        if (isLine && rect.width() < reach)
            rect = {rect.left - reach, rect.top, rect.right + reach, rect.bottom};
        if (isLine && rect.height() < reach)
            rect = {rect.left, rect.top - reach, rect.right, rect.bottom + reach};
        target.handle = handleAt(rect, at);
    }
    if (int cursor = cursorOf(target.handle)) {
        target.cursor.id = cursor;
        return target;
    }
    if (place.gob && place.gob->moveable) target.handle = RVSizeHandle::Whole;
    if (place.gob) target.cursor = pointerOf(instance, place.gob->pointer);
    if (!target.cursor && place.band) target.cursor = pointerOf(instance, place.band->pointer);
    return target;
}

}  // namespace

MouseTarget mouseTargetAt(const ReportView& view, Point at) {
    RVInstance& instance = view.instance;
    MouseTarget target = columnAt(view, at);
    if (target.handle == RVSizeHandle::ColumnEdge) return target;
    if (instance.hasPointers || instance.rowResize != 0) {
        const MouseTarget object = objectTarget(view, at);
        target.cursor = object.cursor;
        if (target.handle == RVSizeHandle::None) target = object;
    }
    if (!target.cursor) {
        const AtRow onRow(instance, instance.table->currentRow);
        target.cursor = pointerOf(instance, instance.pointer);
    }
    if (!target.cursor) target.cursor.id = arrowCursor;
    return target;
}

}  // namespace rowvane
