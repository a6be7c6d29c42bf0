#pragma once

#include "core/expression.h"
#include "expr/node.h"

// The interface of the compiler for higher folders, in addition to core/expression.h.

namespace rowvane {

// Returns a message for the user that explains why a string isn't an expression of this kind, with the word
// where the error is. Returns an empty string if the expression is valid.
std::u16string expressionFault(RVInstance&, std::u16string_view text, RootKind, Split = Split::Whole);

// Compiles an expression. If it isn't valid, shows the reason in a message box.
RVAttribute rvExprCompileReport(RVInstance&, std::u16string_view text, RootKind);
// Like rvExprCompileReport, for expressions that a host program requests by their text, perhaps for each row.
// Caches the last few results with their aggregates until rows or definition change.
RVAttribute rvExprForRequest(RVInstance&, std::u16string_view text, RootKind);
// Returns the caption for the message boxes of a report.
std::u16string messageCaption(const RVInstance&);

// Returns an expression that reads one column, or null if expressions can't hold values of its type.
RVAttribute rvExprFromColumn(const RVInstance&, int column);

// Returns the number of characters that the result needs when it is displayed.
int rvExprWidthOf(const RVInstance&, const RVExprNode& tree);

}  // namespace rowvane
