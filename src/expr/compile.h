#pragma once

#include "core/expression.h"
#include "expr/node.h"

// What the folders above ask of the compiler, beside core/expression.h.

namespace rowvane {

// The root that reads one column; null when expressions can't hold such a value.
RVAttribute rvExprFromColumn(const RVInstance&, int column);

// The characters that a result takes when it is shown.
int rvExprWidthOf(const RVInstance&, const RVExprNode& tree);

}  // namespace rowvane
