#include "paint/animated_picture.h"

#include <algorithm>
#include <utility>

#include "core/instance.h"
#include "paint/report_view.h"
#include "platform/window/message_queue.h"
#include "platform/window/window.h"

namespace rowvane {

std::size_t nextFrame(ReportView& view, PicturePlace place, const std::shared_ptr<Picture>& picture,
                      Advance advance) {
    if (view.instance.printRun.active || picture->frames().size() < 2) return 0;
    auto known = std::ranges::find_if(view.animations, [&](const RVAnimatedPicture& animation) {
        return animation.object == place.object && animation.row == place.row;
    });
    if (known == view.animations.end()) {
        view.animations.push_back({.object = place.object, .row = place.row, .picture = picture});
        return 0;
    }
    if (known->picture != picture) {
        known->picture = picture;
        known->frame = 0;
    } else if (std::exchange(known->isDue, false) || advance == Advance::EveryPaint) {
        known->frame = (known->frame + 1) % picture->frames().size();
    }
    return known->frame;
}

void startAnimationTimers(ReportView& view) {
    const WindowHandle window(view.instance.window);
    for (std::size_t i = 0; i < view.animations.size(); ++i) {
        RVAnimatedPicture& animation = view.animations[i];
        if (std::exchange(animation.starts, false))
            setTimer(window, firstAnimationTimer + i, animation.picture->frames()[animation.frame].duration);
    }
}

const RVAnimatedPicture* animationDue(ReportView& view, std::uintptr_t timer) {
    if (timer < firstAnimationTimer) return nullptr;
    killTimer(WindowHandle(view.instance.window), timer);
    const std::size_t index = timer - firstAnimationTimer;
    if (index >= view.animations.size()) return nullptr;  // its object was deleted
    RVAnimatedPicture& animation = view.animations[index];
    animation.isDue = animation.starts = true;
    return &animation;
}

}  // namespace rowvane
