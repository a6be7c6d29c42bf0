#pragma once

#include <functional>
#include <vector>

#include "dialogs/item_list.h"

namespace rowvane {

// Drags items between the lists of a dialog. The dialog captures the mouse, and passes its messages to
// handle().
class ItemDrag {
 public:
    // `targets` are the lists that accept items.
    ItemDrag(WindowHandle dialog, std::vector<int> targets) : dialog_(dialog), targets_(std::move(targets)) {}

    // Picks up the item that was clicked; does nothing if there is none.
    void begin(int list);

    struct Drop {
        int from, item;  // the source list and its item
        int to, before;  // the target list, or 0 if it is none of the targets
    };
    // Handles a message of the dialog. Returns true if the message only concerns the dragged item. Calls
    // `drop` when the user releases an item outside of its own list. Within the list, the item moves without
    // a call.
    bool handle(unsigned message, const std::function<void(const Drop&)>& drop);

 private:
    ItemList list(int id) const { return {dialog_, id}; }
    void follow();  // moves the item with the mouse
    void letGo();
    Drop finish();

    WindowHandle dialog_;
    std::vector<int> targets_;
    int from_ = 0, item_ = 0;
};

}  // namespace rowvane
