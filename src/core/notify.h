#pragma once

#include <cstdint>

#include "core/notify_word.h"
#include "rowvane/codes.h"
#include "rowvane/input_events.h"

namespace rowvane {

class RVInstance;

// What the owner of a control is told. Its numbers are part of the interface for hosts.
enum class RVNotifyCode : std::uint16_t {
#define NOTIFICATION(code, name, word, bit) name = code,
#include "core/notifications.def"
};

// Tells the owner, if it wants to know. Returns its answer; 0 without one. Throws InstanceDestroyed when the
// owner destroyed the control.
std::int32_t notifyHost(RVInstance&, RVNotifyCode, const NotifyWords& = {});
// Whether the owner wants to know: for senders that would have to prepare much.
bool hostWants(const RVInstance&, RVNotifyCode);

}  // namespace rowvane
