#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/definition/syntax_context.h"

// These functions read the values in statements and Modify texts from the tokens of the context. If the value
// is missing or invalid, they return nothing.

namespace rowvane {

// Reads digits with an optional sign. Definitions allow parentheses around them, and Modify allows quotes.
std::optional<std::int32_t> readInteger(RVSyntaxContext&);
// Reads yes, no, true or false in any case. Modify allows quotes.
std::optional<bool> readYesNo(RVSyntaxContext&);
std::optional<std::u16string> readString(RVSyntaxContext&);
// Returns the word in lower case.
std::optional<std::u16string> readWord(RVSyntaxContext&);

// Reads and compiles the text of an attribute. Returns null if there is no text. If it can't be compiled, a
// definition gets a placeholder, and Modify returns null.
RVAttribute readExpression(RVSyntaxContext&, RootKind, Axis = Axis::None);
// Compiles a text that was read before, like readExpression.
RVAttribute attributeOf(RVSyntaxContext&, std::u16string text, RootKind, Axis = Axis::None);

// Reads sort keys in quotes. If a definition can't compile them yet, it stores the text.
std::optional<std::vector<SortKey>> readSort(RVSyntaxContext&);
std::optional<std::vector<SortKey>> sortOf(RVSyntaxContext&, std::u16string text);
// Reads the optional number in parentheses after a keyword into context.keywordNumber, as in
// crosstabdata(2)="…".
bool readKeywordNumber(RVSyntaxContext&);

// Stores an error such as "Line 3  Column 7: incorrect syntax.", followed by the reason, if `context.error`
// is empty. The position is where reading has stopped. Always returns false, so that callers can return the
// result.
bool syntaxError(RVSyntaxContext&, std::u16string_view reason = {});

}  // namespace rowvane
