/*
 * Picks the branch of a case expression whose values fit the subject, and returns that branch's
 * node without evaluating it. Operand 0 is the subject, operand 1 the default, and then pairs
 * follow: a list of values and its result. The type stored in choice.column decides how the values
 * are read and compared.
 */
#include "expr/value_kinds.h"

namespace rowvane {

using Op = RVExprOpcode;

namespace {

bool holds(Op relation, int order) {
    switch (relation) {
        case Op::WhenGreaterEqual:
            return order >= 0;
        case Op::WhenGreater:
            return order > 0;
        case Op::WhenLessEqual:
            return order <= 0;
        case Op::WhenLess:
            return order < 0;
        case Op::WhenNotEqual:
            return order != 0;
        default:
            return order == 0;
    }
}

// A null value fits nothing, not even with WhenNotEqual. A range includes both ends: for 3 to 7,
// the subjects 3 and 7 fit. The lower bound is compared before buffer is reused for the upper one.
template <typename Kind>
bool fits(const typename Kind::Value& subject, const RVExprNode& value, const RVExprEvalContext& context) {
    bool range = value.opcode == Op::WhenRange;
    bool relation = range || (value.opcode >= Op::WhenEqual && value.opcode <= Op::WhenNotEqual);
    TextBuffer buffer;
    auto other = Kind::of(relation ? value[0] : value, context, buffer);
    if (Kind::isNull(other)) return false;
    int order = Kind::order(subject, other);
    if (!range) return holds(value.opcode, order);
    if (order < 0) return false;
    other = Kind::of(value[1], context, buffer);
    return !Kind::isNull(other) && Kind::order(subject, other) <= 0;
}

}  // namespace

const RVExprNode& rvExprCaseSelect(const RVExprNode& choice, const RVExprEvalContext& context) {
    const RVExprNode* chosen = withValuesOf(static_cast<RVExprType>(choice.column), [&](auto kind) {
        using Kind = decltype(kind);
        TextBuffer buffer;
        auto subject = Kind::of(choice[0], context, buffer);
        if (Kind::isNull(subject)) return static_cast<const RVExprNode*>(nullptr);
        // With six operands, the value lists are at 2 and 4 and their results at 3 and 5. The
        // first fit wins, so the order of the branches matters.
        for (std::size_t when = 2; when < choice.operands.size(); when += 2)
            for (auto& value : choice[when].operands)
                if (fits<Kind>(subject, value, context)) return &choice[when + 1];
        return static_cast<const RVExprNode*>(nullptr);
    });
    return chosen ? *chosen : choice[1];
}

}  // namespace rowvane
