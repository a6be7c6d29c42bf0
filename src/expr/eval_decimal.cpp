#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/evaluator.h"
#include "platform/values/decimal.h"
#include "platform/values/number_text.h"

namespace rowvane {

using Op = RVExprOpcode;

RVDecimal rvExprEvalDecimal(const RVExprNode& node, const RVExprEvalContext& context) {
    switch (node.opcode) {
        case Op::None:
            return {};
        case Op::DecimalColumn: {
            auto* record = context.record(node.rowOffset);
            return record ? context.table->decimal(*record, node.column, versionOf(node)) : RVDecimal();
        }
        case Op::DecimalConstant:
            return node.decimal();
        case Op::DecimalNegate:
            return -rvExprEvalDecimal(node[0], context);
        case Op::DecimalAbs:
            return abs(rvExprEvalDecimal(node[0], context));
        case Op::DecimalAdd: {
            RVDecimal sum = rvExprEvalDecimal(node[0], context);
            for (std::size_t i = 1; i < node.operands.size(); ++i)
                sum = sum + rvExprEvalDecimal(node[i], context);
            return sum;
        }
        case Op::DecimalMultiply:
        case Op::DecimalSubtract:
        case Op::DecimalDivide:
        case Op::DecimalMod: {
            RVDecimal a = rvExprEvalDecimal(node[0], context);
            RVDecimal b = rvExprEvalDecimal(node[1], context);
            switch (node.opcode) {
                case Op::DecimalMultiply:
                    return a * b;
                case Op::DecimalSubtract:
                    return a - b;
                case Op::DecimalDivide:
                    return a / b;
                default:
                    return a % b;
            }
        }
        case Op::IfDecimal:
            return rvExprEvalDecimal(chosenBranch(node, context), context);
        case Op::CaseDecimal:
            return rvExprEvalDecimal(rvExprCaseSelect(node, context), context);
        case Op::ComputedDecimal: {
            ReferredExpression field(node, context);
            return field ? rvExprEvalDecimal(*field, context) : RVDecimal();
        }
        case Op::ArgumentDecimal: {
            auto* value = argumentValue<RVDecimal>(node, context);
            return value ? *value : RVDecimal();
        }
        case Op::CallDecimal:
            return callResult<RVDecimal>(node, context).value_or(RVDecimal());
        case Op::TextToDecimal:
            return rvExprEvalDecimal(node[0], context);
        default:
            break;
    }
    auto& info = infoOf(node.opcode);
    if (info.type == RVExprType::String) {
        TextBuffer buffer;
        std::u16string_view text = rvExprEvalString(node, context, buffer);
        if (isNull(text)) return {};
        const RVDecimal value = shrDecimalFromText(text);
        if (!value.isNull()) return value;
        const PlainNumber typed = shrNumberTextPrepare(text);  // as number() reads it
        return typed.isValid ? shrDecimalFromText(typed.text) : RVDecimal();
    }
    if (info.type == RVExprType::Number) {
        double value = rvExprEvalDouble(node, context);
        return isNull(value) ? RVDecimal() : shrDecimalFromDouble(value);
    }
    if (info.type != RVExprType::Decimal) return {};
    if (isAggregate(node.opcode)) {
        auto* result = aggregateResult<RVDecimal>(node, context);
        return result ? *result : RVDecimal();
    }
    return crosstabDecimal(node, context);
}

}  // namespace rowvane
