#include <algorithm>
#include <vector>

#include "core/describe_write.h"
#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/show_help.h"
#include "core/table_block.h"
#include "data/argument_text.h"
#include "data/retrieve.h"
#include "expr/compile.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"
#include "platform/window/dialogs.h"
#include "platform/window/scroll_bar.h"
#include "platform/window/user_interface.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

constexpr int templateNumber = 9;
constexpr std::u16string_view stateProperty = u"PARGDLG";

enum ControlId : int { Accept = 1, Cancel = 2, Bar = 130, Help = 131, CancelAll = 133 };

// How it ends; 0 when only this report is left out.
constexpr int accepted = 1, cancelledAll = -1;

// The dialog shows so many arguments at a time.
constexpr int rowsShown = 4;
constexpr int positionField(int row) {
    return 111 + 5 * row;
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
    const std::vector<RVArgument> arguments;  // the owner may change those of the control
    std::vector<std::u16string> texts;
    int top = 0;
    bool filling = false;  // the fields change by themselves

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
        setWindowText(childWithId(dialog, valueField(row)), state.texts[index]);
    }
    state.filling = false;
}

void scrollTo(WindowHandle dialog, State& state, int top) {
    top = std::clamp(top, 0, state.lastTop());
    if (top == state.top) return;
    state.top = top;
    setScrollPosition(childWithId(dialog, Bar), SB_CTL, top);
    fill(dialog, state);
    setFocus(childWithId(dialog, valueField(0)));
}

void start(WindowHandle dialog, State& state) {
    const WindowHandle bar = childWithId(dialog, Bar);
    showWindow(bar, state.lastTop() > 0);
    if (state.lastTop() > 0)
        setScrollInfo(bar, SB_CTL, {.minimum = 0, .maximum = state.count() - 1, .page = rowsShown});
    if (state.instance.help.file.empty()) showWindow(childWithId(dialog, Help), false);
    fill(dialog, state);
    setFocus(childWithId(dialog, valueField(0)));
}

bool isComplete(WindowHandle dialog, const State& state) {
    const auto missing = std::ranges::find_if(state.texts, &std::u16string::empty);
    if (missing == state.texts.end()) return true;
    const RVArgument& argument = state.arguments[static_cast<std::size_t>(missing - state.texts.begin())];
    showMessageBox({dialog, rvMessageFormat(text_id::ArgumentValueMissing, {argument.name}).value_or(u""),
                    messageCaption(state.instance), MessageBox::exclamation | MessageBox::taskModal});
    return false;
}

void command(WindowHandle dialog, State& state, int id, unsigned notification) {
    switch (id) {
        case Accept:
            if (isComplete(dialog, state)) endDialog(dialog, accepted);
            return;
        case Cancel:
            endDialog(dialog, 0);
            return;
        case CancelAll:
            endDialog(dialog, cancelledAll);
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
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    command(dialog, *state, lowWord(wParam), static_cast<unsigned>(highWord(wParam)));
    return 1;
}

}  // namespace

std::optional<RVRetrieveArgs> rvRetrieveArgsPrompt(RVInstance& instance) {
    RVInstance* report = &instance;
    while (report->parent) report = report->parent;
    if (instance.noUserPrompt || (instance.parent && report->promptsCancelled)) return std::nullopt;
    const std::vector<RVArgument>& arguments = instance.table->source.arguments;
    State state{instance, arguments, std::vector<std::u16string>(arguments.size())};
    const WindowHandle owner = WindowHandle{instance.window};
    const std::uint32_t id = instance.id;
    const auto answer = shrDialogBoxParam(templateNumber, owner, rvSelectArgDlgProc, &state);
    if (!findInstance(id)) throw InstanceGone{id};
    report->promptsCancelled = answer == cancelledAll;
    if (answer != accepted) return std::nullopt;
    return rvRetrieveArgsFromTexts(instance, state.texts);
}

}  // namespace rowvane
