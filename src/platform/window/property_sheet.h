#pragma once

#include <string>
#include <vector>

#include "platform/window/dialogs.h"

namespace rowvane {

// A page of shrPropertySheet, which is created when the user first selects it.
struct SheetPage {
    std::u16string title;
    int templateNumber;
    DialogProcedure procedure;
    void* record;
};

// Shows a dialog with pages, tabs, and the buttons OK, Cancel, Apply and Help. `start` is the index of the
// first visible page. Returns true if the user has closed the dialog with OK. Its controls have the ids of
// PropertySheetControl.
bool shrPropertySheet(WindowHandle owner, const std::u16string& caption, std::vector<SheetPage> pages,
                      int start);

enum PropertySheetControl : int {
    SheetOk = 1,
    SheetCancel = 2,
    SheetHelp = 9,
    SheetTabs = 12320,
    SheetApply = 12321
};
// Returns the visible page.
WindowHandle shownPage(WindowHandle sheet);

}  // namespace rowvane
