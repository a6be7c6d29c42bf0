#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/evaluator.h"

namespace rowvane {

using Op = RVExprOpcode;

namespace {

// Longer results become null.
constexpr std::size_t longestJoin = 32000;

std::u16string_view join(const RVExprNode& node, const RVExprEvalContext& context, TextBuffer& buffer) {
    std::u16string_view all = rvExprValueToText(node[0], context, buffer);
    TextBuffer more;
    for (std::size_t i = 1; i < node.operands.size() && !isNull(all); ++i) {
        std::u16string_view next = rvExprValueToText(node[i], context, more);
        if (isNull(next) || all.size() + next.size() > longestJoin) return {};
        all = buffer.join(all, next);
    }
    return all;
}

}  // namespace

std::u16string_view rvExprEvalString(const RVExprNode& node, const RVExprEvalContext& context,
                                     TextBuffer& buffer) {
    switch (node.opcode) {
        case Op::None:
            return {};
        case Op::TextColumn: {
            auto* record = context.record(node.rowOffset);
            return record ? context.table->text(*record, node.column, versionOf(node))
                          : std::u16string_view();
        }
        case Op::TextConstant:
            return node.text();
        case Op::Concat:
            return join(node, context, buffer);
        case Op::Bitmap:
            return rvExprEvalString(node[0], context, buffer);
        case Op::IfText:
        case Op::IfBitmap:
            return rvExprEvalString(chosenBranch(node, context), context, buffer);
        case Op::CaseText:
            return rvExprEvalString(rvExprCaseSelect(node, context), context, buffer);
        case Op::ComputedText: {
            // Strings of the field must outlive `field`, so they are stored in the buffer.
            ReferredExpression field(node, context);
            return field ? rvExprEvalString(*field, context, buffer) : std::u16string_view();
        }
        case Op::ArgumentText:
            return argumentText(node, context, buffer);
        case Op::CallText:
            if (auto text = callResult<std::u16string>(node, context)) return buffer.keep(*text);
            return {};
        default:
            break;
    }
    if (infoOf(node.opcode).type != RVExprType::String) return {};
    if (isAggregate(node.opcode)) {
        // Copy the result, because another operand can cause the aggregate to be computed again.
        auto* result = aggregateResult<std::optional<std::u16string>>(node, context);
        return result && *result ? buffer.keep(**result) : std::u16string_view();
    }
    return textFunction(node, context, buffer);
}

}  // namespace rowvane
