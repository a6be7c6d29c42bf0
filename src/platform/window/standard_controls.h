#pragma once

#include <memory>
#include <vector>

#include "platform/window/dialogs.h"
#include "platform/window/window.h"

namespace rowvane {

// Returns the built-in window classes: "edit", "STATIC", "BUTTON", "LISTBOX", "COMBOBOX", "TABS",
// "SCROLLBAR", "dialog".
std::vector<WindowClass> standardWindowClasses();

std::unique_ptr<Control> makeDialogWindow(WindowHandle window);
std::unique_ptr<Control> makeScrollBar(WindowHandle window);

// Creates the controls of a template in a window of the class "dialog", if the template exists. startDialog
// sets the procedure of the dialog, and sends it WM_INITDIALOG.
void addDialogControls(WindowHandle window, int templateNumber);
void startDialog(WindowHandle window, DialogProcedure procedure, void* parameter);

}  // namespace rowvane
