/*
 * Runs dialogs: turns a template into a window with controls, passes messages first to the dialog
 * procedure, and handles Tab, Enter, Escape and access keys. createDialog adds the controls,
 * starts the procedure and only then shows the window; shrDialogBoxParam builds on it, disables
 * the owner and lets the current user answer. The optional `result` in DialogWindow marks the end:
 * endDialog sets it, and Dialog::isOpen reads it. A procedure can destroy its own window, which is
 * why windows are pinned or looked up again around such calls.
 */
#include "platform/window/dialogs.h"

#include <algorithm>

#include "platform/text/text.h"
#include "platform/window/standard_controls.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_state.h"

namespace rowvane {

namespace {

// Sets the focus to a control as the keyboard does: its text is selected, so that typing replaces it.
void enterControl(WindowHandle control) {
    setFocus(control);
    // Asks the window that really has the focus, since that may be another one than `control`. 0
    // and -1 select the whole text.
    if (sendMessage(focusWindow(), WM_GETDLGCODE) & DLGC_HASSETSEL)
        sendMessage(focusWindow(), EM_SETSEL, 0, -1);
}

// The procedure stays null until start, so messages that arrive while the controls are created get
// the default handling.
class DialogWindow final : public Control {
 public:
    using Control::Control;

    void addControls(const DialogTemplate& from) {
        number = from.number;
        // Group boxes are created last, so that they are below the controls that they contain.
        for (bool groups : {false, true}) {
            for (const DialogControl& control : from.controls) {
                if (isGroupBox(control) == groups) add(control);
            }
        }
    }

    void start(DialogProcedure procedure, void* parameter) {
        procedure_ = procedure;
        bool chooseFocus = sendMessage(window(), WM_INITDIALOG, 0, reinterpret_cast<LParam>(parameter)) != 0;
        // The procedure may have destroyed the window during WM_INITDIALOG.
        if (chooseFocus && alive()) enterControl(nextStop({}, false));
    }

    LResult handle(unsigned message, WParam wParam, LParam lParam) override {
        if (procedure_) {
            // A result other than 0 ends the handling. After 0, the window may be gone, so it must
            // not be used before the check.
            if (LResult result = procedure_(window(), message, wParam, lParam)) return result;
            if (!alive()) return 0;
        }
        if (message == WM_CLOSE) return sendMessage(window(), WM_COMMAND, 2);
        return Control::handle(message, wParam, lParam);
    }

    // Returns the next control for Tab. Also finds controls in a page inside the dialog.
    WindowHandle nextStop(WindowHandle from, bool backwards) const {
        std::vector<WindowHandle> stops;
        collectStops(window(), from, stops);
        if (stops.empty()) return {};
        // The focus may be in a window inside a stop, such as the field of a combo box; then the
        // stop that contains it counts.
        auto place = std::ranges::find_if(
            stops, [&](WindowHandle stop) { return stop == from || isChild(stop, from); });
        // A control that isn't in the list leads to the first or last stop. Otherwise the order
        // wraps around: after the last of three stops comes the first, and the reverse.
        if (place == stops.end()) return backwards ? stops.back() : stops.front();
        if (backwards) return place == stops.begin() ? stops.back() : *(place - 1);
        return ++place == stops.end() ? stops.front() : *place;
    }

    WindowHandle defaultButton() const {
        for (WindowHandle child : childrenOf(window())) {
            if (equalCaseBlind(classNameOf(child), u"BUTTON") &&
                (windowStyle(child) & 15) == BS_DEFPUSHBUTTON) {
                return child;
            }
        }
        return {};
    }

    // On average, a character of the dialog font is 6 pixels wide and 13 pixels high.
    static int pixelsX(int units) { return units * 6 / 4; }
    // Multiplies first, because the division rounds down: 14 units are 182 / 8 = 22 pixels, while
    // 14 / 8 * 13 would be 13.
    static int pixelsY(int units) { return units * 13 / 8; }

    int number = 0;
    // Empty as long as the dialog is open. 0 is a valid result, so it can't mark that state.
    std::optional<int> result;

 private:
    // Puts the stops of an inner dialog at the place where it stands among its siblings, and
    // leaves them out if it is hidden or disabled. Among the children visited, `from` is listed
    // even if it has become unreachable, so that Tab continues from its position.
    static void collectStops(WindowHandle dialog, WindowHandle from, std::vector<WindowHandle>& stops) {
        for (WindowHandle child : childrenOf(dialog)) {
            const std::uint32_t style = windowStyle(child);
            const bool isReachable = (style & WS_VISIBLE) && isWindowEnabled(child);
            if (isReachable && equalCaseBlind(classNameOf(child), u"dialog"))
                collectStops(child, from, stops);
            else if (child == from || (isReachable && (style & WS_TABSTOP)))
                stops.push_back(child);
        }
    }

    void add(const DialogControl& control) {
        createWindow({.className = classOf(control.kind),
                      .text = control.text,
                      .style = control.style | WS_CHILD | WS_VISIBLE,
                      .x = pixelsX(control.x),
                      .y = pixelsY(control.y),
                      .width = pixelsX(control.width),
                      .height = pixelsY(control.height),
                      .parent = window(),
                      .id = control.id});
    }

    // The kind is checked too, because the same bits mean something else in other classes: in
    // Windows, SS_BLACKFRAME and BS_GROUPBOX are both 7.
    static bool isGroupBox(const DialogControl& control) {
        return control.kind == DialogControl::Kind::Button && (control.style & 15) == BS_GROUPBOX;
    }

    static std::u16string_view classOf(DialogControl::Kind kind) {
        // The order must match DialogControl::Kind, whose value is the index: Report is 6 and
        // yields qfrv105.
        static constexpr std::u16string_view names[] = {u"STATIC",   u"edit",      u"BUTTON",  u"LISTBOX",
                                                        u"COMBOBOX", u"SCROLLBAR", u"qfrv105", u"TABS"};
        return names[static_cast<std::size_t>(kind)];
    }

    DialogProcedure procedure_ = nullptr;
};

// Returns null if the window doesn't exist or isn't a dialog. The window owns the object, so the
// pointer must not be kept beyond it.
DialogWindow* findDialog(WindowHandle handle) {
    Window* window = findWindow(handle);
    return window ? dynamic_cast<DialogWindow*>(window->control.get()) : nullptr;
}

bool isCombo(WindowHandle window) {
    return equalCaseBlind(classNameOf(window), u"COMBOBOX");
}

}  // namespace

std::unique_ptr<Control> makeDialogWindow(WindowHandle window) {
    return std::make_unique<DialogWindow>(window);
}

void addDialogControls(WindowHandle window, int templateNumber) {
    const DialogTemplate* found = findDialogTemplate(templateNumber);
    DialogWindow* control = findDialog(window);
    if (found && control) control->addControls(*found);
}

void startDialog(WindowHandle window, DialogProcedure procedure, void* parameter) {
    // Keeps the DialogWindow alive while its own method runs, even if the procedure destroys the
    // window.
    std::shared_ptr<Window> pinned = pinWindow(window);
    if (DialogWindow* control = findDialog(window)) control->start(procedure, parameter);
}

WindowHandle createDialog(int templateNumber, WindowHandle owner, DialogProcedure procedure,
                          void* parameter) {
    const DialogTemplate* found = findDialogTemplate(templateNumber);
    if (!found) return {};
    WindowHandle window = createWindow({.className = u"dialog",
                                        .text = found->caption,
                                        .style = WS_POPUP,
                                        .width = DialogWindow::pixelsX(found->width),
                                        .height = DialogWindow::pixelsY(found->height),
                                        .parent = owner});
    DialogWindow* control = findDialog(window);
    if (!control) return {};
    control->addControls(*found);
    // The window is still hidden while the procedure fills it.
    startDialog(window, procedure, parameter);
    showWindow(window, true);
    return isWindow(window) ? window : WindowHandle();
}

int shrDialogBoxParam(int templateNumber, WindowHandle owner, DialogProcedure procedure, void* parameter) {
    // Saved before the dialog exists, because its start can move the focus.
    const std::vector<WindowHandle> focus = focusPath();
    WindowHandle window = createDialog(templateNumber, owner, procedure, parameter);
    // `control.result` is read after destroyWindow, so the object must outlive the window.
    std::shared_ptr<Window> pinned = pinWindow(window);
    if (!pinned) return -1;
    auto& control = static_cast<DialogWindow&>(*pinned->control);

    WindowHandle below = topLevelOf(owner);
    // An owner that was already disabled, for example by an outer dialog, stays disabled
    // afterwards.
    bool wasEnabled = isWindowEnabled(below);
    enableWindow(below, false);
    Dialog dialog(window);
    noteShown(Shown::Kind::Dialog, dialog.caption(), {});
    if (dialog.isOpen()) currentUser().answerDialog(dialog);
    // A dialog that the user leaves open is cancelled. If no result is set even then, the function
    // returns 0.
    if (dialog.isOpen()) sendMessage(window, WM_COMMAND, 2);
    if (wasEnabled) enableWindow(below, true);
    destroyWindow(window);
    focusAgain(focus);
    return control.result.value_or(0);
}

void endDialog(WindowHandle dialog, int result) {
    DialogWindow* control = findDialog(dialog);
    // The first result wins. The window is only hidden, so the procedure that called this can go
    // on using it; shrDialogBoxParam destroys it later.
    if (!control || control->result) return;
    control->result = result;
    showWindow(dialog, false);
}

void leaveControl(WindowHandle control, bool backwards) {
    if (const DialogWindow* dialog = findDialog(topLevelOf(control)))
        enterControl(dialog->nextStop(control, backwards));
}

bool handleDialogKey(WindowHandle window, int virtualKey) {
    WindowHandle dialog = topLevelOf(window);
    if (!findDialog(dialog)) return false;
    auto wanted = static_cast<unsigned>(sendMessage(window, WM_GETDLGCODE, static_cast<WParam>(virtualKey)));
    // WM_GETDLGCODE may have run code that destroyed the dialog, so it is looked up again.
    DialogWindow* control = findDialog(dialog);
    if (!control) return true;
    if (wanted & (DLGC_WANTALLKEYS | (virtualKey == VK_TAB ? DLGC_WANTTAB : 0))) return false;
    switch (virtualKey) {
        case VK_TAB:
            leaveControl(window, keyIsDown(VK_SHIFT));
            return true;
        case VK_RETURN:
            sendMessage(control->defaultButton(), BM_CLICK);
            return true;
        case VK_ESCAPE:
            sendMessage(dialog, WM_COMMAND, 2);
            return true;
        default:
            return false;
    }
}

namespace {

// Returns true if the character after a single "&" is this letter. "&&" is an escaped "&".
bool hasAccessKey(std::u16string_view text, char16_t letter) {
    // In `R&&D &Go`, the first `&` is followed by another, so both are skipped, and G is the
    // access key. An `&` at the very end is ignored, because the loop stops before the last
    // character.
    for (std::size_t at = 0; at + 1 < text.size(); ++at) {
        if (text[at] != u'&') continue;
        if (text[++at] != u'&') return toUpper(text[at]) == toUpper(letter);
    }
    return false;
}

bool pressAccessKey(WindowHandle dialog, char16_t letter) {
    bool isLabelled = false;  // the previous static text has this access key
    for (WindowHandle child : childrenOf(dialog)) {
        const std::uint32_t style = windowStyle(child);
        const std::u16string name = classNameOf(child);
        if (!(style & WS_VISIBLE) || !isWindowEnabled(child)) {
            // A label must not pass its key on beyond the hidden or disabled control that follows
            // it.
            isLabelled = false;
            continue;
        }
        if (equalCaseBlind(name, u"dialog") && pressAccessKey(child, letter)) return true;
        const bool isMeant = hasAccessKey(windowText(child), letter);
        if (equalCaseBlind(name, u"STATIC")) {
            isLabelled = isMeant;
            continue;
        }
        const bool isButton = equalCaseBlind(name, u"BUTTON");
        if (isLabelled || (isButton && isMeant && (style & 15) != BS_GROUPBOX)) {
            enterControl(child);
            // A labelled control only gets the focus, while a button with its own access key is
            // pressed as well.
            if (!isLabelled) sendMessage(child, BM_CLICK);
            return true;
        }
    }
    return false;
}

}  // namespace

bool handleAccessKey(WindowHandle window, char16_t letter) {
    const WindowHandle dialog = topLevelOf(window);
    return letter != 0 && findDialog(dialog) && pressAccessKey(dialog, letter);
}

// True means that the message was dispatched here or used as a dialog key, so the caller must not
// dispatch it again.
bool isDialogMessage(WindowHandle dialog, const Message& message) {
    if (!findDialog(dialog) || (message.window != dialog && !isChild(dialog, message.window))) return false;
    if (message.message != WM_KEYDOWN || !handleDialogKey(message.window, static_cast<int>(message.wParam))) {
        dispatchMessage(message);
    }
    return true;
}

void checkButton(WindowHandle dialog, int id, int state) {
    sendMessage(childWithId(dialog, id), BM_SETCHECK, static_cast<WParam>(state));
}

int buttonState(WindowHandle dialog, int id) {
    return static_cast<int>(sendMessage(childWithId(dialog, id), BM_GETCHECK));
}

void checkRadioButton(WindowHandle dialog, int first, int last, int id) {
    // The ids must be consecutive. With 3112, 3114 and 3113, this clears 3112 and 3114 and sets
    // 3113; an id outside the range clears them all.
    for (int button = first; button <= last; ++button) checkButton(dialog, button, button == id);
}

std::optional<std::uint32_t> dialogNumber(WindowHandle dialog, int id) {
    std::u16string text = windowText(childWithId(dialog, id));
    std::u16string_view digits = trimSpace(text);
    std::uint64_t value = 0;
    for (char16_t unit : digits) {
        if (!isDigit(unit)) return std::nullopt;
        value = value * 10 + (unit - u'0');
        // Checked after every digit, so the 64-bit value can't overflow: 4294967295 is accepted
        // and 4294967296 is not.
        if (value > UINT32_MAX) return std::nullopt;
    }
    if (digits.empty()) return std::nullopt;
    return static_cast<std::uint32_t>(value);
}

// --- The dialog from the perspective of the user

int Dialog::templateNumber() const {
    DialogWindow* control = findDialog(window_);
    return control ? control->number : 0;
}

bool Dialog::isOpen() const {
    DialogWindow* control = findDialog(window_);
    return control && !control->result;
}

bool Dialog::canReach(int id) const {
    WindowHandle child = childWithId(window_, id);
    return isOpen() && isWindowVisible(child) && isWindowEnabled(child);
}

std::vector<std::u16string> Dialog::items(int id) const {
    WindowHandle list = childWithId(window_, id);
    bool combo = isCombo(list);
    std::vector<std::u16string> texts;
    LResult count = sendMessage(list, combo ? CB_GETCOUNT : LB_GETCOUNT);
    for (LResult item = 0; item < count; ++item) {
        auto index = static_cast<WParam>(item);
        LResult length = sendMessage(list, combo ? CB_GETLBTEXTLEN : LB_GETTEXTLEN, index);
        // A failed length of -1 counts as 0. The extra unit has room for the terminating zero that
        // the message writes, and pop_back removes it again.
        std::u16string text(static_cast<std::size_t>(std::max<LResult>(length, 0)) + 1, u'\0');
        sendMessage(list, combo ? CB_GETLBTEXT : LB_GETTEXT, index, reinterpret_cast<LParam>(text.data()));
        text.pop_back();
        texts.push_back(std::move(text));
    }
    return texts;
}

int Dialog::chosen(int id) const {
    WindowHandle list = childWithId(window_, id);
    return static_cast<int>(sendMessage(list, isCombo(list) ? CB_GETCURSEL : LB_GETCURSEL));
}

}  // namespace rowvane
