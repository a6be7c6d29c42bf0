#include <algorithm>

#include "control/control.h"
#include "control/drag.h"
#include "control/scroll_position.h"
#include "core/definition/modify.h"
#include "core/notify.h"

namespace rowvane {

namespace {

class SplitDrag final : public Drag {
 public:
    SplitDrag(RVRowvaneCtrl& control, Point at) : control_(control), x_(at.x) {}

    void moveTo(Point at) override { x_ = std::clamp(at.x, 0, control_.size().width); }
    void finish(Point at) override { splitWindow(control_, at.x + 1); }
    void paint(Canvas& canvas) const override {
        canvas.fillRect({x_, 0, x_ + splitBarWidth, control_.size().height},
                        {.color = GetSysColor(COLOR_BTNSHADOW)});
    }

 private:
    RVRowvaneCtrl& control_;
    int x_;
};

// Changes a margin of the preview, which also draws the line for it.
class MarginDrag final : public Drag {
 public:
    explicit MarginDrag(RVRowvaneCtrl& control) : control_(control) {}

    void moveTo(Point at) override {
        if (PagePreview* preview = control_.preview()) preview->drag(at);
    }
    void finish(Point at) override {
        PagePreview* preview = control_.preview();
        const std::u16string change = preview ? preview->finishDrag(at) : std::u16string();
        if (change.empty()) return;
        RVInstance& instance = control_.instance();
        modifyProperties(instance, change);
        notifyHost(instance, RVNotifyCode::MarginsChanged);
    }
    void cancel() override {
        if (PagePreview* preview = control_.preview()) preview->cancelDrag();
    }

 private:
    RVRowvaneCtrl& control_;
};

}  // namespace

std::unique_ptr<Drag> dragFrame(RVRowvaneCtrl& control, Point at) {
    if (PagePreview* preview = control.preview())
        return preview->beginDrag(at) ? std::make_unique<MarginDrag>(control) : nullptr;
    return control.splitBars().isOnBox(at) ? std::make_unique<SplitDrag>(control, at) : nullptr;
}

}  // namespace rowvane
