#pragma once

#include <optional>

#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

// Requests about where a control stands in its rows and what it shows. None when there is no such request.
std::optional<LResult> answerViewRequest(RVInstance&, unsigned message, WParam, LParam);

}  // namespace rowvane
