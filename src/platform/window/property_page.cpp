/*
 * Implements a property page as a child dialog that keeps its state in window properties: the
 * record, the changed flag and the refusal flag. The sheet opens a page and sends it notices; the
 * page's procedure answers through refuseNotice and reports edits through setPageChanged, which
 * informs the parent window.
 */
#include "platform/window/property_page.h"

#include "platform/window/standard_controls.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

constexpr std::u16string_view recordProperty = u"page.record";
constexpr std::u16string_view changedProperty = u"page.changed";
constexpr std::u16string_view refusedProperty = u"page.refused";

}  // namespace

WindowHandle openPropertyPage(WindowHandle sheet, const Rect& place, DialogProcedure procedure, void* record,
                              int templateNumber) {
    WindowHandle page = createWindow({.className = u"dialog",
                                      .style = WS_CHILD,
                                      .x = place.left,
                                      .y = place.top,
                                      .width = place.width(),
                                      .height = place.height(),
                                      .parent = sheet});
    // The record is stored before startDialog, so that the procedure can already get it while the
    // dialog starts.
    setWindowProperty(page, recordProperty, reinterpret_cast<std::uintptr_t>(record));
    addDialogControls(page, templateNumber);
    startDialog(page, procedure, record);
    showWindow(page, true);
    // The procedure may have destroyed the page by now; the caller then gets a null handle.
    return isWindow(page) ? page : WindowHandle();
}

bool notifyPage(WindowHandle page, PageNotice::Kind kind) {
    PageNotice notice{kind};
    // A refusal left from earlier must not count for this notice. The procedure sets the flag anew
    // while sendMessage runs, and removing it afterwards reads the answer.
    removeWindowProperty(page, refusedProperty);
    sendMessage(page, WM_NOTIFY, 0, reinterpret_cast<LParam>(&notice));
    return removeWindowProperty(page, refusedProperty) == 0;
}

void* shrPropPageGet(WindowHandle page) {
    return reinterpret_cast<void*>(windowProperty(page, recordProperty));
}

bool shrPropPageIsChanged(WindowHandle page) {
    return windowProperty(page, changedProperty) != 0;
}

void shrPropPageCommand(WindowHandle page, WParam wParam) {
    if (highWord(wParam) == EN_CHANGE) setPageChanged(page, true);
}

void setPageChanged(WindowHandle page, bool changed) {
    // The parent hears only of transitions, not of each keystroke.
    if (changed == shrPropPageIsChanged(page)) return;
    // The flag must be stored before the message is sent, because the sheet reads the flags of its
    // pages when it arrives.
    setWindowProperty(page, changedProperty, changed);
    sendMessage(parentOf(page), changed ? PSM_CHANGED : PSM_UNCHANGED, 0, page.lParam());
}

void refuseNotice(WindowHandle page) {
    setWindowProperty(page, refusedProperty, 1);
}

}  // namespace rowvane
