#include "dialogs/criteria_dialog.h"

#include "control/window_procedure.h"
#include "core/control_dialog.h"
#include "core/definition/compile.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "core/show_help.h"
#include "data/query/query_mode.h"
#include "data/query/query_select.h"
#include "data/retrieve/retrieve.h"
#include "data/transaction.h"
#include "dialogs/criteria_report.h"
#include "layout/control_setup.h"
#include "platform/database/sql_text.h"
#include "platform/text/string_table.h"
#include "platform/window/property_page.h"
#include "platform/window/user_interface.h"
#include "platform/window/window_messages.h"
#include "rowvane/input_events.h"

namespace rowvane {

namespace {

constexpr int templateNumber = 16;
constexpr std::u16string_view stateProperty = u"PQRYDLG";
enum ControlId : int { Accept = 1, Cancel = 2, Frame = 110, Report = 111, Help = 112 };

struct State {
    RVInstance& control;
    std::u16string select;
    std::vector<RVArgument> arguments;
    CriteriaFor columns;
    std::shared_ptr<Database> database;  // null: use that of the control
    std::u16string condition = {};       // the resulting condition
};

// Shows the grid in a control of a dialog, or in a whole page. Returns nothing if it can't be created for the
// select.
WindowHandle createReport(WindowHandle window, const State& state) {
    const RVInstance& control = state.control;
    const auto syntax = criteriaSyntax(control, state.select, state.arguments);
    std::u16string error;
    auto report = syntax ? compileFor(control, *syntax, &error) : nullptr;
    if (!report) return {};
    const WindowHandle frame = childWithId(window, Frame);
    const Rect place = windowRect(frame ? frame : window);
    const Point corner = screenToClient(window, {place.left, place.top});
    const WindowHandle made =
        createWindow({.className = controlWindowClass(),
                      .style = WS_CHILD | WS_VISIBLE | WS_BORDER | WS_HSCROLL | WS_VSCROLL | WS_TABSTOP,
                      .x = frame ? corner.x : 0,
                      .y = frame ? corner.y : 0,
                      .width = place.width(),
                      .height = place.height(),
                      .parent = window,
                      .id = Report,
                      .parameter = reinterpret_cast<void*>(std::uintptr_t{report->id})});
    if (!made) return {};
    RVInstance& shown = *report.release();  // owned by the window
    showWindow(frame, false);
    shown.table->transaction.bound = state.database;
    modifyCriteriaReport(control, shown, state.columns);
    setFocus(made);
    return made;
}

bool accept(WindowHandle dialog, State& state) {
    RVInstance* report = instanceOfWindow(childWithId(dialog, Report));
    if (!report || !acceptCriteria(state.control, *report)) return false;
    if (const auto& database = report->table->transaction.bound)
        state.condition = rvCriteriaBuildWhere(*report, *database);
    saveCriteria(state.control, *report);
    return true;
}

LResult rvQryDlgProc(WindowHandle dialog, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_INITDIALOG) {
        auto& state = *reinterpret_cast<State*>(lParam);
        setWindowProperty(dialog, stateProperty, static_cast<std::uintptr_t>(lParam));
        if (state.control.help.file.empty()) showWindow(childWithId(dialog, Help), false);
        createReport(dialog, state);
        return 0;  // the focus is in the grid already
    }
    auto* state = reinterpret_cast<State*>(windowProperty(dialog, stateProperty));
    if (!state || message != WM_COMMAND) return 0;
    const auto acceptAndEnd = [&] {
        if (accept(dialog, *state)) endDialog(dialog, 1);
    };
    switch (lowWord(wParam)) {
        case Accept:
            acceptAndEnd();
            return 1;
        case Cancel:
            endDialog(dialog, 0);
            return 1;
        case Help:
            rvShowHelp(state->control, state->control.help.retrieveCriteria);
            return 1;
        case Report:
            break;
        default:
            return 0;
    }
    const auto event = static_cast<unsigned>(highWord(wParam));
    if (event == RV_EVENT_TAB_OUT) setFocus(childWithId(dialog, Accept));
    if (event == RV_EVENT_BACK_TAB_OUT) setFocus(childWithId(dialog, Cancel));
    if (event == RV_EVENT_ENTER) {
        acceptAndEnd();
        // Tells the grid to ignore the key.
        if (RVInstance* report = instanceOfWindow(childWithId(dialog, Report))) report->owner.answer(1);
    }
    return 1;
}

bool run(State& state) {
    RVInstance& control = state.control;
    if (control.noUserPrompt) return false;
    return controlDialog(control, templateNumber, WindowHandle{control.window}, rvQryDlgProc, &state) > 0;
}

}  // namespace

std::optional<std::u16string> askWhatToRetrieve(RVInstance& control,
                                                const std::shared_ptr<Database>& database,
                                                std::u16string_view select) {
    if (control.noUserPrompt) return std::nullopt;
    if (!canChangeQueryMode(control)) {
        showMessage(control, stringOrNotice(text_id::CriteriaNotApplicable));
        return std::nullopt;
    }
    State state{control, std::u16string(select), {}, CriteriaFor::MarkedColumns, database};
    if (!run(state)) return std::nullopt;
    return rvRetrieveApplyCriteria(select, state.condition, database->features.dialect);
}

std::optional<std::u16string> askForCriteria(RVInstance& control, std::u16string_view select,
                                             std::vector<RVArgument> arguments) {
    State state{control, std::u16string(select), std::move(arguments), CriteriaFor::AllColumns, nullptr};
    return run(state) ? std::optional(control.lastCriteria) : std::nullopt;
}

// --- Property page

namespace {

void showReport(WindowHandle window, CriteriaPage& page) {
    if (isWindow(page.report)) destroyWindow(page.report);
    page.report =
        createReport(window, {page.control, page.select, page.arguments, CriteriaFor::AllColumns, nullptr});
    setPageChanged(window, false);
}

// Returns false if the page must stay open.
bool takeCriteria(WindowHandle window, CriteriaPage& page, PageNotice::Kind kind) {
    RVInstance* report = instanceOfWindow(page.report);
    if (!report || !acceptCriteria(page.control, *report)) return false;
    saveCriteria(page.control, *report);
    if (kind == PageNotice::Kind::Apply && shrPropPageIsChanged(window)) {
        if (page.changed) page.changed();
        setPageChanged(window, false);
    }
    return true;
}

}  // namespace

LResult RV_PSXcritDlgProc(WindowHandle window, unsigned message, WParam wParam, LParam lParam) {
    auto* page = static_cast<CriteriaPage*>(shrPropPageGet(window));
    if (!page) return 0;
    if (message == WM_INITDIALOG) {
        showReport(window, *page);
        return 0;
    }
    if (message == WM_COMMAND) {
        if (static_cast<unsigned>(highWord(wParam)) == RV_EVENT_EDIT_CHANGED) setPageChanged(window, true);
        return 1;
    }
    if (message != WM_NOTIFY) return 0;
    switch (const auto kind = reinterpret_cast<const PageNotice*>(lParam)->kind) {
        case PageNotice::Kind::SetActive:
            if (!isWindow(page->report)) showReport(window, *page);
            break;
        case PageNotice::Kind::KillActive:
        case PageNotice::Kind::Apply:
            if (!takeCriteria(window, *page, kind)) refuseNotice(window);
            break;
        case PageNotice::Kind::Help:
            rvShowHelp(page->control, page->control.help.retrieveCriteria);
            break;
    }
    return 1;
}

}  // namespace rowvane
