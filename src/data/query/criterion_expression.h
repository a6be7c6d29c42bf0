#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace rowvane {

// What a name in an expression stands for in SQL, if it means anything there. An argument comes with its
// colon.
using NameMeaning = std::function<std::optional<std::u16string>(std::u16string_view name)>;

// For numbers people may also type something to work out: "> price * 2", "= round(abs(cost), 1)". It is
// written anew from what is known here, since each server has texts, comments and functions of its own by
// which one could reach beyond the condition. Nothing when there is anything else in it.
std::optional<std::u16string> criterionExpression(std::u16string_view typed, const NameMeaning&);

}  // namespace rowvane
