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

// Internal functions that the evaluators share.

namespace rowvane {

// Enters an expression that another one refers to. Entering fails if the expression depends on its own value,
// or if the chain of references is too long for the stack. The value is then null.
class ReferredExpression {
 public:
    // Enters the computed field that a node names.
    ReferredExpression(const RVExprNode& reference, const RVExprEvalContext&);
    // Enters a tree whose evaluation passes through other code, which needs additional stack.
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

// Returns the known value of a text operand. Only gettext() in a validation rule has one; all others return
// null.
inline CellValue valueTyped(const RVExprNode& text, const RVExprEvalContext& context) {
    return text.opcode == RVExprOpcode::GetText ? context.typed : CellValue();
}
// Returns the number that a text operand contains; nothing for null.
std::optional<PlainNumber> numberInText(const RVExprNode& text, const RVExprEvalContext&,
                                        NumberForm = NumberForm::TypedFirst);
// Returns the date, time or both that a text operand contains; null if there is none.
DateTime momentInText(const RVExprNode& text, const RVExprEvalContext&, DateTimeKind);

// Returns the operand that a CASE selects, or an empty node.
const RVExprNode& rvExprCaseSelect(const RVExprNode&, const RVExprEvalContext&);
// Returns the selected branch of an IF. Null selects the first one, like true.
inline const RVExprNode& chosenBranch(const RVExprNode& node, const RVExprEvalContext& context) {
    return node[rvExprEvalBoolean(node[0], context) != 0 ? 1 : 2];
}

// Converts a value to an integer. Decimals are cut off, and values out of range are limited.
inline std::int32_t toWhole(double value) {
    if (std::isnan(value)) return 0;
    return static_cast<std::int32_t>(std::clamp<double>(nearestDecimal(value), INT32_MIN, INT32_MAX));
}
// Like toWhole, for lengths and positions in strings: negative values become 0.
inline std::size_t wholeFrom0(double value) {
    return static_cast<std::size_t>(std::max(0, toWhole(value)));
}

inline CellVersion versionOf(const RVExprNode& column) {
    return column.original ? CellVersion::Original : CellVersion::Current;
}

// Evaluating can update cached values in the instance, so this casts away const.
inline RVInstance& instanceOf(const RVExprEvalContext& context) {
    return const_cast<RVInstance&>(context.instance);
}

template <typename T>
const T* aggregateResult(const RVExprNode& node, const RVExprEvalContext& context) {
    return node.aggregate()->resultFor<T>(context);
}

// Returns the value of a retrieval argument; null if there is none of this type.
template <typename T>
const T* argumentValue(const RVExprNode& node, const RVExprEvalContext& context) {
    if (!context.table || node.column >= context.table->source.argumentValues.size()) return nullptr;
    auto& values = context.table->source.argumentValues[node.column].values;
    return values.empty() ? nullptr : std::get_if<T>(&values.front());
}

HostVm::Value rvExprCallUserFunction(const RVExprNode&, const RVExprEvalContext&);
// Returns the result of a user-defined function; nothing if it has another type.
template <typename T>
std::optional<T> callResult(const RVExprNode& node, const RVExprEvalContext& context) {
    HostVm::Value value = rvExprCallUserFunction(node, context);
    auto* result = std::get_if<T>(&value);
    return result ? std::optional<T>(std::move(*result)) : std::nullopt;
}

// Returns an uncalculated number with all digits, some of which a double might lose. Null for all other
// expressions.
Decimal rvExprLongNumber(const RVExprNode&, const RVExprEvalContext&);

// Converts a value of any type to text, as the operator "+" does.
std::u16string_view rvExprValueToText(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);

// Evaluators of built-in functions, by type of result and subject.
double numberFunction(const RVExprNode&, const RVExprEvalContext&);
double positionFunction(const RVExprNode&, const RVExprEvalContext&);
double crosstabNumber(const RVExprNode&, const RVExprEvalContext&);
Decimal crosstabDecimal(const RVExprNode&, const RVExprEvalContext&);
std::u16string_view textFunction(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);
std::u16string_view formatFunction(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);
std::u16string_view argumentText(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);

}  // namespace rowvane
