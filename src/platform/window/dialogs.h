#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/window/message_queue.h"
#include "platform/window/window.h"

// Dialogs are ordinary windows that are created from a numbered template. Their behavior is implemented by a
// DialogProcedure of the library. A desktop or a test fills them in through the class Dialog.
namespace rowvane {

struct DialogControl {
    enum class Kind : std::uint8_t { Static, Edit, Button, ListBox, ComboBox, ScrollBar, Report, Tabs };

    Kind kind;
    int id;
    const char16_t* text;
    std::uint32_t style;
    int x, y, width, height;  // in dialog units: 1/4 of the width and 1/8 of the height of a character
};

struct DialogTemplate {
    int number;
    const char16_t* caption;
    int width, height;
    std::span<const DialogControl> controls;
};

const DialogTemplate* findDialogTemplate(int number);

// Receives all messages of a dialog, beginning with WM_INITDIALOG, whose lParam is the parameter of the call
// that opened it. Returns 0 for messages that the dialog should handle itself. For WM_INITDIALOG, it returns
// another value if the dialog should set the focus to its first control.
using DialogProcedure = LResult (*)(WindowHandle dialog, unsigned message, WParam, LParam);

// Shows a dialog until the user closes it. Returns the result that was passed to endDialog, 0 if there is
// none, or -1 if the template or the owner doesn't exist.
int shrDialogBoxParam(int templateNumber, WindowHandle owner, DialogProcedure procedure, void* parameter);
void endDialog(WindowHandle dialog, int result);

// Shows a dialog that stays open while the user continues to work, until it is destroyed.
WindowHandle createDialog(int templateNumber, WindowHandle owner, DialogProcedure procedure, void* parameter);
// Handles a message, including keys, if it is for this dialog or for a control in it. Otherwise, returns
// false.
bool isDialogMessage(WindowHandle dialog, const Message& message);

// Moves the focus to the next or previous control, as Tab does.
void leaveControl(WindowHandle control, bool backwards);

// Functions for dialog procedures. To change the text or visibility of a control, use childWithId(dialog,
// id).
void checkButton(WindowHandle dialog, int id, int state);  // 0 off, 1 on, 2 undetermined
int buttonState(WindowHandle dialog, int id);
void checkRadioButton(WindowHandle dialog, int first, int last, int id);
// Returns the number in a field, or nullopt if its text isn't a number.
std::optional<std::uint32_t> dialogNumber(WindowHandle dialog, int id);

// An open dialog from the perspective of the user.
class Dialog {
 public:
    explicit Dialog(WindowHandle window) : window_(window) {}

    WindowHandle window() const { return window_; }
    int templateNumber() const;
    bool isOpen() const;
    std::u16string caption() const { return windowText(window_); }

    bool canReach(int id) const;  // visible and enabled
    std::u16string text(int id) const { return windowText(childWithId(window_, id)); }
    int state(int id) const { return buttonState(window_, id); }
    std::vector<std::u16string> items(int id) const;  // of a list
    int chosen(int id) const;                         // -1 if there is no selection

 private:
    WindowHandle window_;
};

}  // namespace rowvane
