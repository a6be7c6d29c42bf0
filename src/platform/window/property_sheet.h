#pragma once

#include <string>
#include <vector>

#include "platform/window/dialogs.h"

namespace rowvane {

// A page of shrPropertySheet, opened when people first turn to it.
struct SheetPage {
    std::u16string title;
    int templateNumber;
    DialogProcedure procedure;
    void* record;
};

// Shows pages with tabs, OK, Cancel, Apply and Help, beginning with one of them (from 0). True when people
// ended it with OK. Its dialog has the ids of PropertySheetControl.
bool shrPropertySheet(WindowHandle owner, const std::u16string& caption, std::vector<SheetPage> pages,
                      int start);

enum PropertySheetControl : int {
    SheetOk = 1,
    SheetCancel = 2,
    SheetHelp = 9,
    SheetTabs = 12320,
    SheetApply = 12321
};
// The page that people see.
WindowHandle shownPage(WindowHandle sheet);

}  // namespace rowvane
