#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/window/message_queue.h"
#include "platform/window/window.h"

// Dialogs are windows like all others, made from a numbered template. A procedure of the library runs on them
// and whoever answers in place of people sees them as a Dialog.
namespace rowvane {

struct DialogControl {
    enum class Kind : std::uint8_t { Static, Edit, Button, ListBox, ComboBox, ScrollBar, Report, Tabs };

    Kind kind;
    int id;
    const char16_t* text;
    std::uint32_t style;
    int x, y, width, height;  // dialog units: a quarter of a character wide, an eighth high
};

struct DialogTemplate {
    int number;
    const char16_t* caption;
    int width, height;
    std::span<const DialogControl> controls;
};

const DialogTemplate* findDialogTemplate(int number);

// Gets WM_INITDIALOG first (lParam: the parameter given), then what happens. Answers 0 for what it leaves to
// the dialog.
using DialogProcedure = LResult (*)(WindowHandle dialog, unsigned message, WParam, LParam);

// Asks the user and answers what endDialog was given; -1 when there is no such template or the owner is gone.
int shrDialogBoxParam(int templateNumber, WindowHandle owner, DialogProcedure procedure, void* parameter);
void endDialog(WindowHandle dialog, int result);

// One that stays beside the work, until it is destroyed.
WindowHandle createDialog(int templateNumber, WindowHandle owner, DialogProcedure procedure, void* parameter);
// Handles a message that is for this dialog or something in it, its keys too. False when it is for others.
bool isDialogMessage(WindowHandle dialog, const Message& message);

// To the next control, as Tab does.
void leaveControl(WindowHandle control, bool backwards);

// For procedures. Texts and visibility go through the child window: childWithId(dialog, id).
void checkButton(WindowHandle dialog, int id, int state);  // 0 off, 1 on, 2 neither
int buttonState(WindowHandle dialog, int id);
void checkRadioButton(WindowHandle dialog, int first, int last, int id);
// The number that stands in a field, none when something else does.
std::optional<std::uint32_t> dialogNumber(WindowHandle dialog, int id);

// An open dialog as people see it.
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
    int chosen(int id) const;                         // -1 for none

 private:
    WindowHandle window_;
};

}  // namespace rowvane
