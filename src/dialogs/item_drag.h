#pragma once

#include <functional>
#include <vector>

#include "dialogs/item_list.h"

namespace rowvane {

// Items that people drag between the lists of a dialog. The mouse belongs to the dialog meanwhile, which
// passes on what it does.
class ItemDrag {
 public:
    // `targets` are the lists that take items.
    ItemDrag(WindowHandle dialog, std::vector<int> targets) : dialog_(dialog), targets_(std::move(targets)) {}

    // Takes the item of a list that was clicked; nothing when there is none.
    void begin(int list);

    struct Drop {
        int from, item;  // the list and its item
        int to, before;  // the list that gets it, 0 for none of the targets
    };
    // For the procedure of the dialog: true for what only concerns an item that is held. `drop` hears where
    // people let it go, unless that was in its own list, where it moves by itself.
    bool handle(unsigned message, const std::function<void(const Drop&)>& drop);

 private:
    ItemList list(int id) const { return {dialog_, id}; }
    void follow();  // the mouse
    void letGo();
    Drop finish();

    WindowHandle dialog_;
    std::vector<int> targets_;
    int from_ = 0, item_ = 0;
};

}  // namespace rowvane
