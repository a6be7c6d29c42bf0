/*
 * Fills list boxes and combo boxes with coded names, selects an item by its code and reads the
 * chosen code back. The window class decides whether the CB_ or the LB_ form of a message is sent.
 * The code travels as item data, so positions carry no meaning for the callers.
 */
#include "dialogs/graph/code_names.h"

#include "platform/text/text.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

bool isCombo(WindowHandle list) {
    return equalCaseBlind(classNameOf(list), u"COMBOBOX");
}

}  // namespace

void fillChoices(WindowHandle list, std::span<const CodeName> choices, int chosen) {
    const bool combo = isCombo(list);
    sendMessage(list, combo ? CB_RESETCONTENT : LB_RESETCONTENT);
    for (const CodeName& choice : choices) {
        // A control with a sorting style may insert the string elsewhere than at the end, so the
        // returned index is the one that gets the code.
        const LResult item =
            sendMessage(list, combo ? CB_ADDSTRING : LB_ADDSTRING, 0, reinterpret_cast<LParam>(choice.name));
        sendMessage(list, combo ? CB_SETITEMDATA : LB_SETITEMDATA, static_cast<WParam>(item), choice.code);
    }
    choose(list, chosen);
}

void choose(WindowHandle list, int code) {
    const bool combo = isCombo(list);
    const LResult count = sendMessage(list, combo ? CB_GETCOUNT : LB_GETCOUNT);
    LResult item = 0;
    while (item < count &&
           sendMessage(list, combo ? CB_GETITEMDATA : LB_GETITEMDATA, static_cast<WParam>(item)) != code)
        ++item;
    // The loop stops at count if no item matches; -1 then clears the selection.
    sendMessage(list, combo ? CB_SETCURSEL : LB_SETCURSEL, static_cast<WParam>(item < count ? item : -1));
}

int chosenCode(WindowHandle list) {
    const bool combo = isCombo(list);
    const LResult item = sendMessage(list, combo ? CB_GETCURSEL : LB_GETCURSEL);
    if (item < 0) return -1;
    return static_cast<int>(
        sendMessage(list, combo ? CB_GETITEMDATA : LB_GETITEMDATA, static_cast<WParam>(item)));
}

}  // namespace rowvane
