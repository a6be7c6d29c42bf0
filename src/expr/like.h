#pragma once

#include <string_view>

namespace rowvane {

// Compares text with the pattern of a LIKE operator. "%" matches any characters, "_" matches one, and a
// character after the escape character matches itself. Upper and lower case are different.
//
// The text between two "%" matches at its first occurrence; later ones aren't tried. A pattern with "%%" or
// with an escape character at its end matches nothing.
bool rvExprLikeMatch(std::u16string_view text, std::u16string_view pattern, char16_t escape);

}  // namespace rowvane
