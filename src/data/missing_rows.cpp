#include "data/missing_rows.h"

#include <algorithm>
#include <unordered_map>

#include "core/definition/load_library.h"
#include "core/instance.h"
#include "core/instance_registry.h"
#include "platform/clock.h"

namespace rowvane {

namespace {

// In milliseconds: how long people wait in one attempt, and how long they are left alone behind it.
constexpr std::uint32_t patience = 500, shortestPause = 1000, longestPause = 60'000;

}  // namespace

// Few windows ever lack rows: what they know of it stands beside them, by their numbers.
MissingRows* MissingRows::of(const RVInstance& inside) {
    thread_local std::unordered_map<std::uint32_t, MissingRows> all;
    const RVInstance& control = outermostReport(inside);
    if (!control.view) return nullptr;
    if (const auto known = all.find(control.id); known != all.end()) return &known->second;
    std::erase_if(all, [](const auto& window) { return !findInstance(window.first); });
    return &all[control.id];
}

bool MissingRows::mayTry() const {
    return waited_ < patience;
}

void MissingRows::failed(std::uint32_t since) {
    failedAt_ = systemClock().ticks();
    waited_ += failedAt_ - since;
    areMissing_ = true;
}

void MissingRows::isUnreachable() {
    failed(systemClock().ticks());
    waited_ = patience;
}

void MissingRows::tryAgain() {
    ++attempt_;
    waited_ = 0;
}

void MissingRows::beginAnew() {
    tryAgain();
    areMissing_ = isTold_ = false;
    pause_ = 0;
}

bool MissingRows::isTimeToLook() {
    pause_ = std::max(pause_, shortestPause);
    if (!areMissing_ || systemClock().ticks() - failedAt_ < pause_) return false;
    pause_ = std::min(2 * pause_, longestPause);  // what never comes costs less and less
    areMissing_ = false;
    tryAgain();
    return true;
}

}  // namespace rowvane
