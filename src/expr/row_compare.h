#pragma once

#include "core/expr_root.h"
#include "expr/evaluate.h"

namespace rowvane {

// The order of an expression's values on two rows: -1, 0 or 1. A null is less than any value; `sawNull` tells
// that one took part.
int rvExprCompareRows(const SortKey&, const RVExprEvalContext& a, const RVExprEvalContext& b,
                      bool* sawNull = nullptr);

}  // namespace rowvane
