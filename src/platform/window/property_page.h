#pragma once

#include "platform/window/dialogs.h"

namespace rowvane {

// A page of a property sheet: a dialog inside the window of the sheet. The page stores a record that the
// sheet and the page share, and whether it contains changes.
struct PageNotice {
    enum class Kind : std::uint8_t { SetActive, KillActive, Apply, Help };
    Kind kind;
};

// Functions for the sheet. A page has the controls of the template, or its procedure creates them.
WindowHandle openPropertyPage(WindowHandle sheet, const Rect& place, DialogProcedure procedure, void* record,
                              int templateNumber = 0);
// Sends WM_NOTIFY (lParam: const PageNotice*). Returns false if the page refuses, for example because its
// input is invalid.
bool notifyPage(WindowHandle page, PageNotice::Kind kind);

// Functions for the page. When the changed state differs, the sheet receives PSM_CHANGED or PSM_UNCHANGED
// (lParam: the page).
inline constexpr unsigned PSM_CHANGED = 1128, PSM_UNCHANGED = 1133;
void* shrPropPageGet(WindowHandle page);
bool shrPropPageIsChanged(WindowHandle page);
// Called for each WM_COMMAND. Marks the page as changed if the user has changed a field.
void shrPropPageCommand(WindowHandle page, WParam wParam);
void setPageChanged(WindowHandle page, bool changed);
void refuseNotice(WindowHandle page);

}  // namespace rowvane
