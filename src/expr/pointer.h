#pragma once

#include "core/attributes/expr_root.h"
#include "platform/window/cursor.h"
#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

// Returns the mouse pointer that an attribute specifies for the evaluation row: a predefined name such as
// "hourglass!", or a file. Returns an arrow if it specifies none.
Cursor rvExprEvalPointerAttr(const RVInstance&, const RVAttribute&);

}  // namespace rowvane
