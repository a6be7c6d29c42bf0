#pragma once

#include "platform/window/dialogs.h"

namespace rowvane {

// A page of a property sheet, which belongs to the host: a dialog inside the sheet's window, with a record
// that host and page share and a mark that it holds changes.
struct PageNotice {
    enum class Kind : std::uint8_t { SetActive, KillActive, Apply, Help };
    Kind kind;
};

// The host's side. A page has the controls of a template, or its procedure makes them.
WindowHandle openPropertyPage(WindowHandle sheet, const Rect& place, DialogProcedure procedure, void* record,
                              int templateNumber = 0);
// WM_NOTIFY (lParam: const PageNotice*). False when the page refuses: it wants to stay as it is.
bool notifyPage(WindowHandle page, PageNotice::Kind kind);

// The page's side. The sheet hears of a new mark by PSM_CHANGED or PSM_UNCHANGED (lParam: the page).
inline constexpr unsigned PSM_CHANGED = 1128, PSM_UNCHANGED = 1133;
void* shrPropPageGet(WindowHandle page);
bool shrPropPageIsChanged(WindowHandle page);
// Called with each WM_COMMAND: what a user changes in a field marks the page.
void shrPropPageCommand(WindowHandle page, WParam wParam);
void setPageChanged(WindowHandle page, bool changed);
void refuseNotice(WindowHandle page);

}  // namespace rowvane
