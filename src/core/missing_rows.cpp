#include "core/missing_rows.h"

#include <algorithm>

#include "core/control_view.h"
#include "core/definition/load_library.h"
#include "platform/clock.h"

namespace rowvane {

namespace {

// In milliseconds: how long the user waits in one attempt, and the pauses between attempts.
constexpr std::uint32_t patience = 500, shortestPause = 1000, longestPause = 60'000;

}  // namespace

MissingRows* MissingRows::of(const RVInstance& inside) {
    ControlView* window = outermostReport(inside).view.get();
    return window ? &window->missingRows : nullptr;
}

bool MissingRows::mayTry() const {
    return waited_ < patience;
}

void MissingRows::failed(std::uint32_t since) {
    failedAt_ = systemClock().ticks();
    waited_ += failedAt_ - since;
    areMissing_ = true;
}

void MissingRows::setUnreachable() {
    failed(systemClock().ticks());
    waited_ = patience;
}

void MissingRows::tryAgain() {
    ++attempt_;
    waited_ = 0;
    lacksLibrary = false;
}

void MissingRows::beginAnew() {
    tryAgain();
    areMissing_ = isTold_ = false;
    pause_ = 0;
}

bool MissingRows::shouldRetry() {
    pause_ = std::max(pause_, shortestPause);
    if (!areMissing_ || systemClock().ticks() - failedAt_ < pause_) return false;
    pause_ = std::min(2 * pause_, longestPause);  // the pause grows while the data remains missing
    areMissing_ = false;
    tryAgain();
    return true;
}

}  // namespace rowvane
