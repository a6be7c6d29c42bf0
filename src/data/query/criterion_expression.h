#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace rowvane {

// Returns the SQL expression for a name, or nothing if the name is unknown. The names of arguments begin with
// a colon.
using NameMeaning = std::function<std::optional<std::u16string>(std::u16string_view name)>;

// Converts an expression that the user has typed as a criterion for a number, such as "price * 2" or
// "round(abs(cost), 1)". The result only contains operators, functions and names that are known to be safe.
// Other text could change the rest of the statement, because each server has its own strings, comments and
// functions. Returns nothing if the expression contains anything else.
std::optional<std::u16string> criterionExpression(std::u16string_view typed, const NameMeaning&);

}  // namespace rowvane
