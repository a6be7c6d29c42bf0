#pragma once

#include <memory>
#include <vector>

#include "platform/window/dialogs.h"
#include "platform/window/window.h"

namespace rowvane {

// The classes that are always there: "edit", "STATIC", "BUTTON", "LISTBOX", "COMBOBOX", "TABS",
// "SCROLLBAR", "dialog".
std::vector<WindowClass> standardWindowClasses();

std::unique_ptr<Control> makeDialogWindow(WindowHandle window);
std::unique_ptr<Control> makeScrollBar(WindowHandle window);

// Gives a window of the class "dialog" the controls of a template, which may be missing, and puts a procedure
// behind it, which begins with WM_INITDIALOG.
void addDialogControls(WindowHandle window, int templateNumber);
void startDialog(WindowHandle window, DialogProcedure procedure, void* parameter);

}  // namespace rowvane
