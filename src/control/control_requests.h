#pragma once

#include <optional>

#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

// Handles an RVControlMessage that concerns the rows, for a control with or without a window. Returns nothing
// for any other message. Implemented in host/.
std::optional<LResult> answerRequest(RVInstance&, unsigned message, WParam, LParam);

}  // namespace rowvane
