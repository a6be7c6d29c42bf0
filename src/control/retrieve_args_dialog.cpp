#include <algorithm>
#include <vector>

#include "core/control_dialog.h"
#include "core/definition/describe_write.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "core/show_help.h"
#include "data/retrieve/argument_text.h"
#include "data/retrieve/retrieve.h"
#include "data/transaction.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"
#include "platform/window/scroll_bar.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

constexpr int templateNumber = 9;
constexpr std::u16string_view stateProperty = u"PARGDLG";

enum ControlId : int { Accept = 1, Cancel = 2, Bar = 130, Help = 131, CancelAll = 133 };

// Results of the dialog. 0 means that the user skips only this report.
constexpr int accepted = 1, canceledAll = -1;

// The number of arguments that are visible at a time.
constexpr int rowsShown = 4;
constexpr int markField(int row) {  // marks the argument that has the focus
    return 110 + 5 * row;
}
constexpr int positionField(int row) {
    return markField(row) + 1;
}
constexpr int nameField(int row) {
    return positionField(row) + 1;
}
constexpr int typeField(int row) {
    return positionField(row) + 2;
}
constexpr int valueField(int row) {
    return positionField(row) + 3;
}

struct State {
    RVInstance& instance;
    // A copy, because an event handler may change those of the control.
    const std::vector<RVArgument> arguments;
    std::vector<std::optional<std::u16string>> texts;  // unset until the user types one, which may be empty
    int top = 0;
    bool filling = false;  // the program is changing the fields, not the user

    int count() const { return static_cast<int>(arguments.size()); }
    int lastTop() const { return std::max(count() - rowsShown, 0); }
};

int typeLabel(const RVArgument& argument) {
    switch (argument.type) {
        case RVColumnType::Number:
            return argument.list ? text_id::TypeNumberArray : text_id::TypeNumber;
        case RVColumnType::Decimal:
            return argument.list ? text_id::TypeDecimalArray : text_id::TypeDecimal;
        case RVColumnType::DateTime:
            return argument.list ? text_id::TypeDateTimeArray : text_id::TypeDateTime;
        case RVColumnType::Date:
            return argument.list ? text_id::TypeDateArray : text_id::TypeDate;
        case RVColumnType::Time:
            return argument.list ? text_id::TypeTimeArray : text_id::TypeTime;
        default:
            return argument.list ? text_id::TypeStringArray : text_id::TypeString;
    }
}

void fill(WindowHandle dialog, State& state) {
    state.filling = true;
    for (int row = 0; row < rowsShown; ++row) {
        const auto index = static_cast<std::size_t>(state.top + row);
        const bool used = index < state.arguments.size();
        for (int field = positionField(row); field <= valueField(row); ++field)
            showWindow(childWithId(dialog, field), used);
        if (!used) continue;
        std::u16string position;
        writeNumber(position, static_cast<std::int64_t>(index) + 1);
        setWindowText(childWithId(dialog, positionField(row)), position);
        setWindowText(childWithId(dialog, nameField(row)), state.arguments[index].name);
        setWindowText(childWithId(dialog, typeField(row)), stringOrNotice(typeLabel(state.arguments[index])));
        setWindowText(childWithId(dialog, valueField(row)), state.texts[index].value_or(u""));
    }
    state.filling = false;
}

void scrollTo(WindowHandle dialog, State& state, int top) {
    top = std::clamp(top, 0, state.lastTop());
    if (top == state.top) return;
    state.top = top;
    setScrollPosition(childWithId(dialog, Bar), SB_CTL, top);
    fill(dialog, state);
}

// --- Keys

int rowOf(WindowHandle field) {
    return (windowId(field) - valueField(0)) / (valueField(1) - valueField(0));
}

void goTo(WindowHandle dialog, State& state, int argument) {
    argument = std::clamp(argument, 0, state.count() - 1);
    scrollTo(dialog, state, std::clamp(state.top, argument - rowsShown + 1, argument));
    setFocus(childWithId(dialog, valueField(argument - state.top)));
}

bool handleKey(WindowHandle field, int key) {
    const WindowHandle dialog = parentOf(field);
    State& state = *reinterpret_cast<State*>(windowProperty(dialog, stateProperty));
    const int argument = state.top + rowOf(field), last = state.count() - 1;
    const bool isBackwards = keyIsDown(VK_SHIFT), isFar = keyIsDown(VK_CONTROL);
    switch (key) {
        case VK_TAB:
            if (argument == (isBackwards ? 0 : last))
                setFocus(childWithId(dialog, isBackwards ? Cancel : Accept));
            else
                goTo(dialog, state, argument + (isBackwards ? -1 : 1));
            return true;
        case VK_UP:
        case VK_DOWN:
            goTo(dialog, state, argument + (key == VK_UP ? -1 : 1));
            return true;
        case VK_PRIOR:
        case VK_NEXT: {
            const int page = key == VK_PRIOR ? -rowsShown : rowsShown;
            scrollTo(dialog, state, state.top + page);
            goTo(dialog, state, argument + page);
            return true;
        }
        case VK_HOME:
        case VK_END:
            if (isFar) goTo(dialog, state, key == VK_HOME ? 0 : last);
            return isFar;
        case VK_RETURN:
        case VK_ESCAPE:
            sendMessage(dialog, WM_COMMAND, key == VK_RETURN ? Accept : Cancel);
            return true;
        default:
            return false;
    }
}

// Handles the keys of the fields before their own window procedure.
LResult RV_SubClassArgEditProc(WindowHandle field, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_GETDLGCODE) return DLGC_WANTALLKEYS;
    if (message == WM_KEYDOWN && handleKey(field, static_cast<int>(wParam))) return 0;
    if (message == WM_CHAR && (wParam == VK_TAB || wParam == VK_RETURN || wParam == VK_ESCAPE)) return 0;
    if (message == WM_SETFOCUS)
        for (int row = 0; row < rowsShown; ++row)
            setWindowText(childWithId(parentOf(field), markField(row)),
                          row == rowOf(field) ? u"\u25B8" : u"");
    return classProcedure(field)(field, message, wParam, lParam);
}

void start(WindowHandle dialog, State& state) {
    const WindowHandle bar = childWithId(dialog, Bar);
    showWindow(bar, state.lastTop() > 0);
    if (state.lastTop() > 0)
        setScrollInfo(bar, SB_CTL, {.minimum = 0, .maximum = state.count() - 1, .page = rowsShown});
    if (state.instance.help.file.empty()) showWindow(childWithId(dialog, Help), false);
    for (int row = 0; row < rowsShown; ++row)
        setWindowProcedure(childWithId(dialog, valueField(row)), RV_SubClassArgEditProc);
    fill(dialog, state);
    setFocus(childWithId(dialog, valueField(0)));
}

bool isComplete(const State& state) {
    const auto missing = std::ranges::find(state.texts, false, &std::optional<std::u16string>::has_value);
    if (missing == state.texts.end()) return true;
    const RVArgument& argument = state.arguments[static_cast<std::size_t>(missing - state.texts.begin())];
    showMessage(state.instance,
                rvMessageFormat(text_id::ArgumentValueMissing, {argument.name}).value_or(u""));
    return false;
}

void command(WindowHandle dialog, State& state, int id, unsigned notification) {
    switch (id) {
        case Accept:
            if (isComplete(state)) endDialog(dialog, accepted);
            return;
        case Cancel:
            endDialog(dialog, 0);
            return;
        case CancelAll:
            endDialog(dialog, canceledAll);
            return;
        case Help:
            rvShowHelp(state.instance, state.instance.help.retrieveArgument);
            return;
        default:
            break;
    }
    if (notification != EN_CHANGE || state.filling) return;
    for (int row = 0; row < rowsShown && state.top + row < state.count(); ++row)
        if (id == valueField(row))
            state.texts[static_cast<std::size_t>(state.top + row)] = windowText(childWithId(dialog, id));
}

LResult rvSelectArgDlgProc(WindowHandle dialog, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_INITDIALOG) {
        setWindowProperty(dialog, stateProperty, static_cast<std::uintptr_t>(lParam));
        start(dialog, *reinterpret_cast<State*>(lParam));
        return 1;
    }
    auto* state = reinterpret_cast<State*>(windowProperty(dialog, stateProperty));
    if (!state) return 0;
    if (message == WM_VSCROLL) {
        const ScrollInfo bar = scrollInfo(childWithId(dialog, Bar), SB_CTL);
        scrollTo(dialog, *state, bar.after(lowWord(wParam), highWord(wParam)));
        setFocus(childWithId(dialog, valueField(0)));
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    command(dialog, *state, lowWord(wParam), static_cast<unsigned>(highWord(wParam)));
    return 1;
}

}  // namespace

std::optional<RetrieveArguments> rvRetrieveArgsPrompt(RVInstance& instance) {
    // Without values, this sets the message for the host program. A report inside another one gets no
    // message, because the host program may retrieve its rows later.
    if (instance.noUserPrompt && !instance.parent) return rvRetrieveArgsFromTexts(instance, {});
    RVInstance* report = &instance;
    while (report->parent) report = report->parent;
    if (instance.noUserPrompt || (instance.parent && report->promptsCancelled)) return std::nullopt;
    const std::vector<RVArgument>& arguments = instance.table->source.arguments;
    State state{instance, arguments, std::vector<std::optional<std::u16string>>(arguments.size())};
    const int answer =
        controlDialog(instance, templateNumber, WindowHandle{instance.window}, rvSelectArgDlgProc, &state);
    report->promptsCancelled = answer == canceledAll;
    if (answer != accepted) return std::nullopt;
    return rvRetrieveArgsFromTexts(instance, state.texts);
}

}  // namespace rowvane
