#include "tests/support/user_actions.h"

#include <algorithm>
#include <string>
#include <vector>

#include "platform/clock.h"
#include "platform/text/text.h"
#include "platform/window/input_time.h"
#include "platform/window/standard_controls.h"
#include "platform/window/window_messages.h"

namespace rowvane {

void typeKey(int virtualKey) {
    pressKey(virtualKey);
    releaseKey(virtualKey);
}

void click(WindowHandle window, Point inClient, MouseButton button) {
    moveMouse(clientToScreen(window, inClient));
    pressMouse(button);
    releaseMouse(button);
}

void doubleClick(WindowHandle window, Point inClient) {
    // On a busy machine, the second click could be too late.
    const bool hasTime = isInputTimeKnown();
    if (!hasTime) setInputTime(systemClock().ticks());
    click(window, inClient);
    click(window, inClient);
    if (!hasTime) setInputTime(std::nullopt);
}

void drag(WindowHandle window, Point from, Point to) {
    Point end = clientToScreen(window, to);
    moveMouse(clientToScreen(window, from));
    pressMouse();
    moveMouse(end);
    releaseMouse();
}

bool press(Dialog dialog, int id) {
    if (!dialog.canReach(id)) return false;
    const WindowHandle button = childWithId(dialog.window(), id);
    setFocus(button);
    sendMessage(button, BM_CLICK);
    return true;
}

bool type(Dialog dialog, int id, std::u16string_view text) {
    const WindowHandle edit = childWithId(dialog.window(), id);
    if (!dialog.canReach(id) || (windowStyle(edit) & ES_READONLY)) return false;
    setFocus(edit);
    const std::u16string terminated(text);
    sendMessage(edit, EM_SETSEL, 0, -1);
    sendMessage(edit, EM_REPLACESEL, 1, reinterpret_cast<LParam>(terminated.c_str()));
    return true;
}

bool choose(Dialog dialog, int id, std::u16string_view item) {
    const std::vector<std::u16string> items = dialog.items(id);
    const auto found = std::ranges::find(items, item);
    if (!dialog.canReach(id) || found == items.end()) return false;
    const WindowHandle list = childWithId(dialog.window(), id);
    setFocus(list);
    const bool isCombo = equalCaseBlind(classNameOf(list), u"COMBOBOX");
    sendMessage(list, isCombo ? CB_SETCURSEL : LB_SETCURSEL, static_cast<WParam>(found - items.begin()));
    sendMessage(dialog.window(), WM_COMMAND, packWords(id, isCombo ? CBN_SELCHANGE : LBN_SELCHANGE),
                list.lParam());
    return true;
}

}  // namespace rowvane
