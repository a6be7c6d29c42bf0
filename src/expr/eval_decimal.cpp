#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/evaluator.h"
#include "platform/values/decimal.h"
#include "platform/values/number_text.h"

namespace rowvane {

using Op = RVExprOpcode;

Decimal rvExprEvalDecimal(const RVExprNode& node, const RVExprEvalContext& context) {
    switch (node.opcode) {
        case Op::None:
            return {};
        case Op::DecimalColumn: {
            auto* record = context.record(node.rowOffset);
            return record ? context.table->decimal(*record, node.column, versionOf(node)) : Decimal();
        }
        case Op::DecimalConstant:
            return node.decimal();
        case Op::DecimalNegate:
            return -rvExprEvalDecimal(node[0], context);
        case Op::DecimalAbs:
            return abs(rvExprEvalDecimal(node[0], context));
        case Op::DecimalAdd: {
            Decimal sum = rvExprEvalDecimal(node[0], context);
            for (std::size_t i = 1; i < node.operands.size(); ++i)
                sum = sum + rvExprEvalDecimal(node[i], context);
            return sum;
        }
        case Op::DecimalMultiply:
        case Op::DecimalSubtract:
        case Op::DecimalDivide:
        case Op::DecimalMod: {
            Decimal a = rvExprEvalDecimal(node[0], context);
            Decimal b = rvExprEvalDecimal(node[1], context);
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
            return field ? rvExprEvalDecimal(*field, context) : Decimal();
        }
        case Op::ArgumentDecimal: {
            auto* value = argumentValue<Decimal>(node, context);
            return value ? *value : Decimal();
        }
        case Op::CallDecimal:
            return callResult<Decimal>(node, context).value_or(Decimal());
        case Op::TextToDecimal:
            return rvExprEvalDecimal(node[0], context);
        default:
            break;
    }
    auto& info = infoOf(node.opcode);
    if (info.type == RVExprType::String) {
        // Definitions and databases use a decimal point. Text that the user types has the separators of the
        // settings.
        const auto form = node.opcode == Op::GetText ? NumberForm::TypedFirst : NumberForm::Either;
        const std::optional<PlainNumber> number = numberInText(node, context, form);
        return number && number->isValid ? shrDecimalFromText(number->text) : Decimal();
    }
    if (info.type == RVExprType::Number) {
        double value = rvExprEvalDouble(node, context);
        if (isNull(value)) return {};
        const Decimal key = std::abs(value) < allWholeNumbers ? Decimal() : rvExprLongNumber(node, context);
        return key.isNull() ? shrDecimalFromDouble(nearestDecimal(value)) : key;
    }
    if (info.type != RVExprType::Decimal) return {};
    if (isAggregate(node.opcode)) {
        auto* result = aggregateResult<Decimal>(node, context);
        return result ? *result : Decimal();
    }
    return crosstabDecimal(node, context);
}

Decimal rvExprLongNumber(const RVExprNode& node, const RVExprEvalContext& context) {
    switch (node.opcode) {
        case Op::NumberConstant:
            return shrDecimalFromDouble(node.number());
        case Op::If:
            return rvExprLongNumber(chosenBranch(node, context), context);
        case Op::Case:
            return rvExprLongNumber(rvExprCaseSelect(node, context), context);
        case Op::ComputedNumber: {
            ReferredExpression field(node, context);
            return field ? rvExprLongNumber(*field, context) : Decimal();
        }
        case Op::ArgumentNumber: {
            auto* value = argumentValue<Decimal>(node, context);
            return value ? *value : Decimal();
        }
        default:
            return rvExprStaticType(node) == RVExprType::Decimal ? rvExprEvalDecimal(node, context)
                                                                 : Decimal();
    }
}

}  // namespace rowvane
