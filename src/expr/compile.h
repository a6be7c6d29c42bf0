#pragma once

#include "core/expression.h"
#include "expr/node.h"

// What the folders above ask of the compiler, beside core/expression.h.

namespace rowvane {

// Why a text is no expression of this kind, for people: also the word at which it ends to be one. Empty when
// it is one.
std::u16string expressionFault(RVInstance&, std::u16string_view text, RootKind, Split = Split::Whole);

// Compiles a whole text and shows people the reason when it doesn't compile.
RVAttribute rvExprCompileReport(RVInstance&, std::u16string_view text, RootKind);
// The same for what somebody asks for by its text, perhaps for every row: the last few stay compiled, with
// the results of their aggregates, as long as rows and definition stay.
RVAttribute rvExprForRequest(RVInstance&, std::u16string_view text, RootKind);
// The caption of a report's messages.
std::u16string messageCaption(const RVInstance&);

// The root that reads one column; null when expressions can't hold such a value.
RVAttribute rvExprFromColumn(const RVInstance&, int column);

// The characters that a result takes when it is shown.
int rvExprWidthOf(const RVInstance&, const RVExprNode& tree);

}  // namespace rowvane
