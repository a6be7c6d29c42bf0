#pragma once

#include <string_view>

namespace rowvane {

// LIKE: "%" stands for any characters, "_" for one, a character after the escape for itself. Case matters.
// The first place that fits the part between two "%" is taken, without going back to a later one. A pattern
// with two
// "%" in a row or an escape at its end fits nothing.
bool rvExprLikeMatch(std::u16string_view text, std::u16string_view pattern, char16_t escape);

}  // namespace rowvane
