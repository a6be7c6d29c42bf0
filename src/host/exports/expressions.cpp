#include "core/instance.h"
#include "expr/compile.h"
#include "expr/expr_dialog.h"
#include "host/api_frame.h"

// Dialogs in which the user writes expressions, and functions that check them.

using namespace rowvane;

namespace {

using Dialog = decltype(rvExprDialogRun);

int32_t run(Dialog dialog, RVHandle control, RVHandle owner, char16_t** text, int32_t mayBeEmpty) {
    return withControl(control, [=](RVInstance& instance) -> int32_t {
        if (!text) return RV_ERR_HANDLE;
        std::optional<std::u16string> expression;
        if (*text) expression = textOf(*text);
        const auto empty = mayBeEmpty ? EmptyExpression::Allowed : EmptyExpression::Refused;
        if (dialog(instance, windowOf(owner), {}, expression, empty) < 1) return RV_ERR_CANCELLED;
        *text = expression ? handOut(*expression) : nullptr;
        return 0;
    });
}

}  // namespace

int32_t rvExprDialog(RVHandle control, RVHandle owner, void*, char16_t** text, int32_t mayBeEmpty) {
    return run(rvExprDialogRun, control, owner, text, mayBeEmpty);
}

int32_t rvValidationExprDialog(RVHandle control, RVHandle owner, void*, char16_t** text, int32_t mayBeEmpty) {
    return run(rvValidationExprDialogRun, control, owner, text, mayBeEmpty);
}

int32_t rvExprValidate(RVHandle control, const char16_t* expression) {
    return withControl(control, [=](RVInstance& instance) -> int32_t {
        return rvExprCompileReport(instance, textOf(expression), RootKind::Any) ? 0 : RV_ERR_EXPRESSION;
    });
}
