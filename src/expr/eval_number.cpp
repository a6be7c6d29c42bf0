#include <cmath>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/evaluator.h"

namespace rowvane {

using Op = RVExprOpcode;

namespace {

// Odd roots of negative numbers exist: (-8) ^ (1/3) is -2.
double power(double base, double exponent) {
    if (base >= 0 || exponent <= 0 || exponent >= 1) return std::pow(base, exponent);
    const double root = nearestDecimal(1 / exponent);
    if (root != std::floor(root) || std::fmod(root, 2) == 0) return nullNumber;
    return -std::pow(-base, exponent);
}

}  // namespace

double rvExprEvalDouble(const RVExprNode& node, const RVExprEvalContext& context) {
    switch (node.opcode) {
        case Op::None:
            return nullNumber;
        case Op::NumberColumn: {
            auto* record = context.record(node.rowOffset);
            return record ? context.table->number(*record, node.column, versionOf(node)) : nullNumber;
        }
        case Op::NumberConstant:
            return node.number();
        case Op::Negate: {
            double a = rvExprEvalDouble(node[0], context);
            return isNull(a) ? a : -a;
        }
        case Op::Add: {
            double sum = rvExprEvalDouble(node[0], context);
            for (std::size_t i = 1; i < node.operands.size(); ++i) {
                const double next = rvExprEvalDouble(node[i], context);
                sum = isNull(sum) || isNull(next) ? nullNumber : sum + next;
            }
            return sum;
        }
        case Op::Multiply:
        case Op::Subtract:
        case Op::Divide:
        case Op::Power: {
            double a = rvExprEvalDouble(node[0], context);
            double b = rvExprEvalDouble(node[1], context);
            if (isNull(a) || isNull(b)) return nullNumber;
            switch (node.opcode) {
                case Op::Multiply:
                    return a * b;
                case Op::Subtract:
                    return a - b;
                case Op::Divide:
                    return b == 0 ? nullNumber : a / b;
                default:
                    return power(a, b);
            }
        }
        case Op::If:
            return rvExprEvalDouble(chosenBranch(node, context), context);
        case Op::Case:
            return rvExprEvalDouble(rvExprCaseSelect(node, context), context);
        case Op::ComputedNumber: {
            ReferredExpression field(node, context);
            return field ? rvExprEvalDouble(*field, context) : nullNumber;
        }
        case Op::ArgumentNumber: {
            if (auto* value = argumentValue<double>(node, context)) return *value;
            auto* value = argumentValue<Decimal>(node, context);
            return value && !value->isNull() ? toDouble(*value) : nullNumber;
        }
        case Op::CallNumber:
            return callResult<double>(node, context).value_or(nullNumber);
        default:
            break;
    }

    auto& info = infoOf(node.opcode);
    if (info.type == RVExprType::Decimal) {
        Decimal value = rvExprEvalDecimal(node, context);
        return value.isNull() ? nullNumber : toDouble(value);
    }
    if (info.type == RVExprType::Boolean) {
        int value = rvExprEvalBoolean(node, context);
        return value < 0 ? nullNumber : value;
    }
    if (info.type != RVExprType::Number) return nullNumber;
    if (isAggregate(node.opcode)) {
        auto* result = aggregateResult<double>(node, context);
        return result ? *result : nullNumber;
    }
    return numberFunction(node, context);
}

}  // namespace rowvane
