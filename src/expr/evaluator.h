#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <optional>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/aggregate.h"
#include "expr/evaluate.h"
#include "platform/host_vm.h"
#include "platform/values/datetime_text.h"
#include "platform/values/nearest_decimal.h"
#include "platform/values/number_text.h"

// What the evaluators share among themselves.

namespace rowvane {

// Entering an expression that another one refers to. An expression that is needed for its own value, or a
// chain too long for the stack, can't be entered: its value is null.
class ReferredExpression {
 public:
    // The computed field that a node names.
    ReferredExpression(const RVExprNode& reference, const RVExprEvalContext&);
    // Any tree on its way through other code, which takes its share of the stack.
    ReferredExpression(const RVExprNode& tree, const RVExprEvalContext&, int stackShare);
    ~ReferredExpression();
    ReferredExpression(const ReferredExpression&) = delete;
    ReferredExpression& operator=(const ReferredExpression&) = delete;

    explicit operator bool() const { return entered_; }
    const RVExprNode& operator*() const { return *tree_; }

 private:
    void enter(int stackShare);

    const RVExprNode* tree_ = nullptr;
    const RVInstance* instance_;
    std::int32_t row_;
    const AggregateRun* run_ = AggregateRun::innermost();
    int stack_ = 0;
    bool entered_ = false;
    ReferredExpression* outer_ = nullptr;
};

// What is known of a text operand before it is read; null for all but the one that is being typed.
inline CellValue valueTyped(const RVExprNode& text, const RVExprEvalContext& context) {
    return text.opcode == RVExprOpcode::GetText ? context.typed : CellValue();
}
// The number in a text operand. None for null.
std::optional<PlainNumber> numberInText(const RVExprNode& text, const RVExprEvalContext&,
                                        NumberForm = NumberForm::TypedFirst);
// The day, time or moment in one; null for other texts.
DateTime momentInText(const RVExprNode& text, const RVExprEvalContext&, DateTimeKind);

// The result that a CASE chooses: one of its operands, or None.
const RVExprNode& rvExprCaseSelect(const RVExprNode&, const RVExprEvalContext&);
// The chosen branch of an IF. Only false takes the second.
inline const RVExprNode& chosenBranch(const RVExprNode& node, const RVExprEvalContext& context) {
    return node[rvExprEvalBoolean(node[0], context) != 0 ? 1 : 2];
}

// Whole numbers out of values: the fraction falls away, what doesn't fit is held at the limit.
inline std::int32_t toWhole(double value) {
    if (std::isnan(value)) return 0;
    return static_cast<std::int32_t>(std::clamp<double>(nearestDecimal(value), INT32_MIN, INT32_MAX));
}
// The same for lengths and places in texts: nothing below 0.
inline std::size_t wholeFrom0(double value) {
    return static_cast<std::size_t>(std::max(0, toWhole(value)));
}

inline CellVersion versionOf(const RVExprNode& column) {
    return column.original ? CellVersion::Original : CellVersion::Current;
}

// Evaluating brings up to date what is computed when it is needed.
inline RVInstance& instanceOf(const RVExprEvalContext& context) {
    return const_cast<RVInstance&>(context.instance);
}

template <typename T>
const T* aggregateResult(const RVExprNode& node, const RVExprEvalContext& context) {
    return node.aggregate()->resultFor<T>(context);
}

// The value of a retrieval argument; null when none of this type was given.
template <typename T>
const T* argumentValue(const RVExprNode& node, const RVExprEvalContext& context) {
    if (!context.table || node.column >= context.table->source.argumentValues.size()) return nullptr;
    auto& values = context.table->source.argumentValues[node.column].values;
    return values.empty() ? nullptr : std::get_if<T>(&values.front());
}

HostVm::Value rvExprCallUserFunction(const RVExprNode&, const RVExprEvalContext&);
// The result of a user function; null when it is of another type.
template <typename T>
std::optional<T> callResult(const RVExprNode& node, const RVExprEvalContext& context) {
    HostVm::Value value = rvExprCallUserFunction(node, context);
    auto* result = std::get_if<T>(&value);
    return result ? std::optional<T>(std::move(*result)) : std::nullopt;
}

// A number that was not calculated, with all its digits, where a binary one may lack some. Null for others.
Decimal rvExprLongNumber(const RVExprNode&, const RVExprEvalContext&);

// A value of any type as a text, as "+" joins it.
std::u16string_view rvExprValueToText(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);

// Functions, by what they answer and deal with.
double numberFunction(const RVExprNode&, const RVExprEvalContext&);
double positionFunction(const RVExprNode&, const RVExprEvalContext&);
double crosstabNumber(const RVExprNode&, const RVExprEvalContext&);
Decimal crosstabDecimal(const RVExprNode&, const RVExprEvalContext&);
std::u16string_view textFunction(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);
std::u16string_view formatFunction(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);
std::u16string_view argumentText(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);

}  // namespace rowvane
