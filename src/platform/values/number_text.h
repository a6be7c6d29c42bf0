#pragma once

#include <string>
#include <string_view>

namespace rowvane {

// A whole number as people type it, with blanks around it: sign, digits, perhaps in groups of three, one
// decimal mark, exponent. The first goes by the regional marks, the second by "." and ",".
bool shrNumberTextIsValid(std::u16string_view text);
bool shrNumberTextIsValidInvariant(std::u16string_view text);

// A typed number with "." as decimal mark and without groups, as textToDouble() and shrDecimalFromText() read
// it. The second leaves a text alone that has this form already: it is also given literals of definitions.
std::u16string shrNumberTextPrepare(std::u16string_view text);
std::u16string shrDecimalTextPrepare(std::u16string_view text);

}  // namespace rowvane
