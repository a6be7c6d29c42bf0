#pragma once

#include <optional>

#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

// Answers one of the RVControlMessage requests that concern the rows, for a control with a window or without.
// None for any other message. Implemented in host/.
std::optional<LResult> answerRequest(RVInstance&, unsigned message, WParam, LParam);

}  // namespace rowvane
