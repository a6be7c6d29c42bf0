#include "control/mouse_drag.h"

#include <utility>

#include "control/control.h"
#include "core/describe_write.h"
#include "core/modify.h"
#include "core/notify.h"
#include "core/units.h"
#include "data/row_edit.h"
#include "paint/hit_test.h"

namespace rowvane {

namespace {

// Which edges go along with the mouse.
struct MovedEdges {
    bool left = false, top = false, right = false, bottom = false;
};
MovedEdges edgesOf(RVSizeHandle handle) {
    using Handle = RVSizeHandle;
    auto isOneOf = [handle](auto... handles) { return ((handle == handles) || ...); };
    return {.left = isOneOf(Handle::Whole, Handle::Left, Handle::TopLeft, Handle::BottomLeft),
            .top = isOneOf(Handle::Whole, Handle::Top, Handle::TopLeft, Handle::TopRight),
            .right = isOneOf(Handle::Whole, Handle::Right, Handle::TopRight, Handle::BottomRight,
                             Handle::ColumnEdge),
            .bottom = isOneOf(Handle::Whole, Handle::Bottom, Handle::BottomLeft, Handle::BottomRight)};
}

}  // namespace

bool MouseDrag::begin(RVRowvaneCtrl& control, Point at) {
    const ReportView& view = control.view();
    if (view.instance.print.preview) return false;
    const MouseTarget target = mouseTargetAt(view, at);
    if (target.handle == RVSizeHandle::None) return false;
    // Lines have ends in place of a size, and what has no name can't be changed.
    const bool needsObject = target.handle != RVSizeHandle::RowEdge;
    if (needsObject &&
        (!target.object || target.object->name.empty() || target.object->kind() == RVGobKind::Line))
        return false;
    handle_ = target.handle;
    object_ = needsObject ? target.object->name : u"";
    row_ = rvHitTest(view, at).row;
    start_ = at;
    setCapture(static_cast<WindowHandle>(view.instance.window));
    return true;
}

bool MouseDrag::finish(RVRowvaneCtrl& control, Point at) {
    const Point distance{at.x - start_.x, at.y - start_.y};
    const bool isMoved = distance.x != 0 || distance.y != 0;
    const MouseDrag held = std::exchange(*this, {});
    releaseCapture();
    if (isMoved && held.handle_ == RVSizeHandle::RowEdge)
        held.resizeRow(control, distance.y);
    else if (isMoved)
        held.placeObject(control, distance);
    return isMoved;
}

void MouseDrag::resizeRow(RVRowvaneCtrl& control, int distance) const {
    const ReportView& view = control.view();
    const std::optional<LayoutLine> line = view.layout.line(row_);
    if (!line) return;
    const int height = std::max(line->height + distance, 0);
    rvSetDetailHeight(view.instance, row_ + 1, row_ + 1, rvPixelsToUnitsY(view.instance, height));
}

void MouseDrag::placeObject(RVRowvaneCtrl& control, Point distance) const {
    RVInstance& instance = control.view().instance;
    const RVGob* object = instance.findObject(object_);
    if (!object) return;
    instance.evaluation.row = row_;
    const MovedEdges moves = edgesOf(handle_);
    const int x = object->x(instance), y = object->y(instance);
    const int left = moves.left ? x + distance.x : x, top = moves.top ? y + distance.y : y;
    const int right = x + object->width(instance) + (moves.right ? distance.x : 0);
    const int bottom = y + object->height(instance) + (moves.bottom ? distance.y : 0);
    const bool isColumn = handle_ == RVSizeHandle::ColumnEdge;  // may be closed altogether
    if (!isColumn && (right <= left || bottom <= top || left < 0 || top < 0)) return;

    std::u16string changes;
    auto change = [&](bool changed, std::u16string_view property, int value) {
        if (changed) changes += object_ + u"." + std::u16string(property) + u"=" + numberText(value) + u" ";
    };
    change(moves.left, u"x", rvPixelsToUnitsX(instance, left));
    change(moves.top, u"y", rvPixelsToUnitsY(instance, top));
    change(moves.left != moves.right, u"width", rvPixelsToUnitsX(instance, std::max(right - left, 0)));
    change(moves.top != moves.bottom, u"height", rvPixelsToUnitsY(instance, bottom - top));
    rvModify(instance, changes);
    notifyOwner(instance, isColumn ? RVNotifyCode::ColumnsResized : RVNotifyCode::ColumnsMoved);
}

}  // namespace rowvane
