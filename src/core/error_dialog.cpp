#include "core/error_dialog.h"

#include "core/control_dialog.h"
#include "core/instance.h"
#include "platform/host_vm.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

constexpr int templateNumber = 11, okButton = 1, escape = 2, scrollingText = 110, shortText = 111;
constexpr std::size_t longestShortText = 100;

struct ErrorMessage {
    std::u16string title, text;
};

LResult rvMessageBoxDlgProc(WindowHandle dialog, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_INITDIALOG) {
        const auto& error = *reinterpret_cast<const ErrorMessage*>(lParam);
        const bool fits = error.text.size() <= longestShortText;
        setWindowText(childWithId(dialog, fits ? shortText : scrollingText), error.text);
        showWindow(childWithId(dialog, fits ? scrollingText : shortText), false);
        if (!error.title.empty()) setWindowText(dialog, error.title);
    } else if (message == WM_COMMAND) {
        const int command = lowWord(wParam);
        if (command == okButton || command == escape) endDialog(dialog, 1);
    } else {
        return 0;
    }
    return 1;
}

}  // namespace

void rvShowErrorDialog(RVInstance& instance, std::u16string_view text) {
    instance.messageText = text;
    if (instance.noUserPrompt || (instance.host && instance.host->showsErrors())) return;
    ErrorMessage error{instance.messageTitle, std::u16string(text)};
    controlDialog(instance, templateNumber, topLevelOf(WindowHandle(instance.window)), rvMessageBoxDlgProc,
                  &error);
}

}  // namespace rowvane
