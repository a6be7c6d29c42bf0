#pragma once

#include <optional>

#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

// Handles requests about the current row and the visible part of a control. Returns nothing if this is no
// such request.
std::optional<LResult> answerViewRequest(RVInstance&, unsigned message, WParam, LParam);

}  // namespace rowvane
