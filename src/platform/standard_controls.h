#pragma once

#include <memory>
#include <vector>

#include "platform/window.h"

namespace rowvane {

// The classes that are always there: "edit", "STATIC", "BUTTON", "LISTBOX", "COMBOBOX", "SCROLLBAR",
// "dialog".
std::vector<WindowClass> standardWindowClasses();

std::unique_ptr<Control> makeDialogWindow(WindowHandle window);
std::unique_ptr<Control> makeScrollBar(WindowHandle window);

}  // namespace rowvane
