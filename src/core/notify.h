#pragma once

#include <cstdint>

#include "core/notify_word.h"
#include "rowvane/codes.h"
#include "rowvane/input_events.h"

namespace rowvane {

class RVInstance;

// The events that are sent to the event handler of a control. The numbers are part of the public interface.
enum class RVNotifyCode : std::uint16_t {
#define NOTIFICATION(code, name, word, bit) name = code,
#include "core/notifications.def"
};

// Sends an event, if the event handler has requested it. Returns the result that the event handler has set,
// or 0. Throws InstanceDestroyed if the event handler has destroyed the control.
std::int32_t notifyHost(RVInstance&, RVNotifyCode, const NotifyWords& = {});
// Returns true if the event handler has requested this event. Check this if the parameters are expensive to
// compute.
bool hostWants(const RVInstance&, RVNotifyCode);

}  // namespace rowvane
