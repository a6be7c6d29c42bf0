#pragma once

#include <functional>
#include <string>
#include <vector>

#include "dialogs/item_list.h"
#include "platform/text/text.h"
#include "platform/window/dialogs.h"
#include "platform/window/input.h"
#include "platform/window/user_interface.h"
#include "tests/support/user_actions.h"

namespace rowvane {

inline constexpr int acceptButton = 1, cancelButton = 2;

// Simulates the user. Handles dialogs as a test requires, and records the messages.
struct SimulatedUser : UserInterface {
    std::function<void(Dialog&)> does;
    std::vector<std::string> messages;

    void answerDialog(Dialog& dialog) override { does(dialog); }
    BoxAnswer answerMessage(const MessageBox& box) override {
        messages.push_back(toUtf8(box.text));
        return box.safeChoice();
    }
};

// --- Actions of the user in the lists of a dialog. Items count from 1.

inline constexpr int itemPixels = 16;

inline Point placeOfItem(int item) {
    return {10, (item - 1) * itemPixels + itemPixels / 2};
}

// Drags an item to the position of another one. List 0 is the empty area of the dialog.
inline void dragItem(const Dialog& dialog, int from, int item, int to, int before = 1) {
    const WindowHandle source = childWithId(dialog.window(), from);
    const WindowHandle target = to == 0 ? dialog.window() : childWithId(dialog.window(), to);
    const Point end = to == 0 ? Point{2, 2} : Point{10, (before - 1) * itemPixels + 1};
    drag(source, placeOfItem(item), screenToClient(source, clientToScreen(target, end)));
}

inline std::vector<std::u16string> itemsOf(const Dialog& dialog, int list) {
    return ItemList(dialog.window(), list).texts();
}

}  // namespace rowvane
