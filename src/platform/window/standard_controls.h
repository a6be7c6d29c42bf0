#pragma once

#include <memory>
#include <vector>

#include "platform/window/dialogs.h"
#include "platform/window/window.h"

namespace rowvane {

// The classes that are always there: "edit", "STATIC", "BUTTON", "LISTBOX", "COMBOBOX", "SCROLLBAR",
// "dialog".
std::vector<WindowClass> standardWindowClasses();

std::unique_ptr<Control> makeDialogWindow(WindowHandle window);
std::unique_ptr<Control> makeScrollBar(WindowHandle window);

// Puts a procedure behind a window of the class "dialog", which begins with WM_INITDIALOG.
void startDialog(WindowHandle window, DialogProcedure procedure, void* parameter);

}  // namespace rowvane
