#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/definition/syntax_context.h"

// The values that statements and Modify texts hold. Each reader takes what it needs from the context's tokens
// and answers nothing when the value isn't there.

namespace rowvane {

// An optional sign and digits. A definition allows parentheses around them, a Modify also a quoted number.
std::optional<std::int32_t> readInteger(RVSyntaxContext&);
// yes, no, true, false in any case; a Modify allows quotes.
std::optional<bool> readYesNo(RVSyntaxContext&);
std::optional<std::u16string> readString(RVSyntaxContext&);
// In lower case.
std::optional<std::u16string> readWord(RVSyntaxContext&);

// The text of an expression attribute, compiled. Null when there is no text, and in a Modify also when it
// doesn't compile; a definition then gets a placeholder.
RVAttribute readExpression(RVSyntaxContext&, RootKind, Axis = Axis::None);
// The same for a text that is there already.
RVAttribute attributeOf(RVSyntaxContext&, std::u16string text, RootKind, Axis = Axis::None);

// A sort specification in quotes. In a definition one that doesn't compile yet is kept as a text.
std::optional<std::vector<SortKey>> readSort(RVSyntaxContext&);
std::optional<std::vector<SortKey>> sortOf(RVSyntaxContext&, std::u16string text);
// The number in parentheses that may stand behind a keyword, into context.keywordNumber: crosstabdata(2)="…".
bool readKeywordNumber(RVSyntaxContext&);

// Notes the first error of a text: "Line 3  Column 7: incorrect syntax.", at the place where reading stopped,
// and behind it the reason, if the reader knows one. Always false, so that a reader can end with it.
bool syntaxError(RVSyntaxContext&, std::u16string_view reason = {});

}  // namespace rowvane
