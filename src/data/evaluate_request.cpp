#include "core/describe.h"

#include <algorithm>

#include "core/expression.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "expr/aggregate.h"
#include "expr/evaluate.h"

namespace rowvane {

std::optional<std::u16string> evaluateText(RVInstance& instance, std::u16string_view expression, int row) {
    RVAttribute compiled = rvExprCompile(instance, expression, RootKind::Any, Split::Whole);
    if (!compiled) return std::nullopt;
    if (compiled->tree) rvExprBindAggregates(instance, *compiled->tree);
    return rvExprEvalText(instance, *compiled,
                          std::clamp(row, 1, std::max(instance.table->rowCount(), 1)) - 1);
}

}  // namespace rowvane
