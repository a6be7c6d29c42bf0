#pragma once

#include "expr/evaluate.h"

// What the evaluators share among themselves.

namespace rowvane {

class RVExprRoot;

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
    int stack_ = 0;
    bool entered_ = false;
    ReferredExpression* outer_ = nullptr;
};

// The result that a CASE chooses: one of its operands, or None.
const RVExprNode& rvExprCaseSelect(const RVExprNode&, const RVExprEvalContext&);
// The chosen branch of an IF. Only false takes the second.
inline const RVExprNode& chosenBranch(const RVExprNode& node, const RVExprEvalContext& context) {
    return node[rvExprEvalBoolean(node[0], context) != 0 ? 1 : 2];
}

// A value of any type as a text, as "+" joins it.
std::u16string_view rvExprValueToText(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);

// The functions of numeric_functions.cpp and text_functions.cpp.
double numberFunction(const RVExprNode&, const RVExprEvalContext&);
double rowFunction(const RVExprNode&, const RVExprEvalContext&);
std::u16string_view textFunction(const RVExprNode&, const RVExprEvalContext&, TextBuffer&);

}  // namespace rowvane
