#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

enum class EmptyExpression : bool { Refused, Allowed };

// Lets people write an expression over the report's columns, checked before it is taken. Answers 1 when they
// accepted one, which then stands in `text`; an allowed empty one leaves none. 0 when they cancelled, or when
// the report shows no messages. The second asks for a condition.
int rvExprDialogRun(RVInstance&, WindowHandle owner, std::u16string_view title,
                    std::optional<std::u16string>& text, EmptyExpression);
int rvValidationExprDialogRun(RVInstance&, WindowHandle owner, std::u16string_view title,
                              std::optional<std::u16string>& text, EmptyExpression);

// Lets people write a filter for the rows, beginning with the one that holds. None when they cancelled.
std::optional<std::u16string> rvFilterDialogRun(RVInstance&);

}  // namespace rowvane
