#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

enum class EmptyExpression : bool { Refused, Allowed };

// Shows a dialog in which the user writes an expression over the columns of the report. The dialog only
// closes with a valid expression.
//
// Returns 1 if the user accepted it, and stores it in `text`, which is empty if an empty expression is
// allowed. Returns 0 if the user canceled, or if the report is set to show no messages. The second function
// asks for a condition.
int rvExprDialogRun(RVInstance&, WindowHandle owner, std::u16string_view title,
                    std::optional<std::u16string>& text, EmptyExpression);
int rvValidationExprDialogRun(RVInstance&, WindowHandle owner, std::u16string_view title,
                              std::optional<std::u16string>& text, EmptyExpression);

// Shows a dialog in which the user edits the filter of the rows. Returns nothing if the user canceled.
std::optional<std::u16string> rvFilterDialogRun(RVInstance&);

}  // namespace rowvane
