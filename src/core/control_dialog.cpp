#include "core/control_dialog.h"

#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/library_call.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

constexpr std::u16string_view questionProperty = u"dialog.control";

struct Question {
    std::uint32_t id;
    DialogProcedure procedure;
    void* parameter;
};

LResult procedure(WindowHandle dialog, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_INITDIALOG)
        setWindowProperty(dialog, questionProperty, static_cast<std::uintptr_t>(lParam));
    const auto* question = reinterpret_cast<const Question*>(windowProperty(dialog, questionProperty));
    if (!question) return 0;
    if (!findInstance(question->id)) return endDialog(dialog, 0), 1;
    if (message == WM_INITDIALOG) lParam = reinterpret_cast<LParam>(question->parameter);
    return question->procedure(dialog, message, wParam, lParam);
}

}  // namespace

int controlDialog(RVInstance& instance, int templateNumber, WindowHandle owner, DialogProcedure answer,
                  void* parameter) {
    Question question{instance.id, answer, parameter};
    const int result = shrDialogBoxParam(templateNumber, owner, procedure, &question);
    throwIfDestroyed(instance);
    return result;
}

}  // namespace rowvane
