#include "control/pressed_place.h"

#include <utility>

#include "control/control.h"
#include "control/scroll_actions.h"
#include "core/band.h"
#include "core/rows/table_block.h"

namespace rowvane {

RowReference recordAt(const ReportView& view, const HitPlace& place) {
    const RVBandKind kind = place.band ? place.band->kind() : RVBandKind::Header;
    const bool isOfRow =
        kind == RVBandKind::Detail || kind == RVBandKind::GroupHeader || kind == RVBandKind::GroupTrailer;
    return {view.instance.table->rows(), isOfRow ? place.row : -1};
}

PressedPlace::PressedPlace(RVRowvaneCtrl& control, Point at) : control_(control), at_(at) {
    if (control.preview()) return;  // a preview shows sheets, not records
    const ReportView& view = control.view();
    const HitPlace place = rvHitTest(view, at);
    band_ = place.band;
    if (band_ == view.instance.detail.get() && rvHitTestRowColumn(view, at).row < 0)
        return;  // next to the rows
    record_ = recordAt(view, place);
    top_ = top().value_or(0);
}

std::optional<int> PressedPlace::top() const {
    const RVInstance& instance = control_.instance();
    const int row = record_.placeIn(instance.table->rows());
    const auto line = row < 0 ? std::nullopt : rvRowRect(control_.view(), row);
    return line ? std::optional(line->top) : std::nullopt;
}

bool PressedPlace::follow() {
    if (record_ == RowReference()) return true;
    const ReportView& view = control_.view();
    const RVInstance& instance = view.instance;
    // Other records may belong to the group now: only check that its band is still at this point.
    if (band_ != instance.detail.get()) {
        const HitPlace place = rvHitTest(view, at_);
        return place.band == band_ && recordAt(view, place) == record_;
    }
    const int row = record_.placeIn(instance.table->rows());
    if (row < 0) return false;
    if (row > instance.table->lastVisibleRow || !top()) bringIntoView(control_, row);
    const std::optional<int> now = top();
    if (now) at_.y += *now - std::exchange(top_, *now);
    return now.has_value();
}

}  // namespace rowvane
