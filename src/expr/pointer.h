#pragma once

#include "core/attributes/expr_root.h"
#include "platform/window/cursor.h"
#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

// The mouse pointer that an attribute names for the evaluation row: one of the known names ("hourglass!"), or
// a file. An arrow when it names none.
Cursor rvExprEvalPointerAttr(const RVInstance&, const RVAttribute&);

}  // namespace rowvane
