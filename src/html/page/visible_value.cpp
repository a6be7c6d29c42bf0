#include "html/page/visible_value.h"

#include "core/attributes/text_value.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "data/query/shown_values.h"
#include "expr/node.h"
#include "objects/column_gob.h"

namespace rowvane {

namespace {

// Returns whether the operands are a column and the same column in the row above.
bool comparesWithRowAbove(const RVExprNode& comparison, int column) {
    const RVExprNode &left = comparison[0], &right = comparison[1];
    const auto isOfColumn = [column](const RVExprNode& node) {
        return infoOf(node.opcode).layout == NodeLayout::Column && node.column == column && !node.original;
    };
    return isOfColumn(left) && isOfColumn(right) &&
           ((left.rowOffset == 0 && right.rowOffset == -1) || (left.rowOffset == -1 && right.rowOffset == 0));
}

// Returns whether a condition can only have this result in rows that repeat the value of the column. An
// example is "state = state[-1] and size = size[-1]" with the result true, for both columns.
bool requiresRepetition(const RVExprNode& condition, bool result, int column) {
    using enum RVExprOpcode;
    const auto needs = [&](std::size_t operand, bool value) {
        return requiresRepetition(condition[operand], value, column);
    };
    switch (generalForm(condition.opcode).opcode) {
        case NumberConstant:
            return (condition.number() != 0) != result;  // never has this result
        case Equal:
            return result && comparesWithRowAbove(condition, column);
        case NotEqual:
            return !result && comparesWithRowAbove(condition, column);
        case And:
            return result ? needs(0, true) || needs(1, true) : needs(0, false) && needs(1, false);
        case Or:
            return result ? needs(0, true) && needs(1, true) : needs(0, false) || needs(1, false);
        case If:
            return (needs(1, result) || needs(0, true)) && (needs(2, result) || needs(0, false));
        default:
            return false;
    }
}

bool mayHideRepeated(const RVInstance& instance, const RVColumnGob& field) {
    if (!field.visible || !field.visible->tree) return false;
    return showsValues(instance, field.column) ||
           requiresRepetition(*field.visible->tree, false, field.column);
}

}  // namespace

VisibleValue::VisibleValue(RVInstance& instance, const RVColumnGob& field)
    : instance_(instance), field_(field), mayHideRepeated_(mayHideRepeated(instance, field)) {}

std::optional<std::int32_t> VisibleValue::rowShowing(std::int32_t row) {
    const AtRow at(instance_);
    std::optional<std::int32_t> result;
    for (std::int32_t above = row;; --above) {
        if (above == lastRow_ && above != row) {
            result = lastResult_;
            break;
        }
        at.moveTo(above);
        if (!field_.visible || rvExprEvalIntAttr(instance_, field_.visible) != 0) {
            result = above;
            break;
        }
        if (!mayHideRepeated_ || !isRepeated(above)) break;
    }
    lastRow_ = row;
    lastResult_ = result;
    return result;
}

// Returns whether the row above has the same value.
bool VisibleValue::isRepeated(std::int32_t row) const {
    const RVTableBlock& table = *instance_.table;
    const RVRowRecord *record = table.row(row), *above = table.row(row - 1);
    return record && above &&
           sameValue(table.rows().value(*record, field_.column), table.rows().value(*above, field_.column));
}

}  // namespace rowvane
