#include "dialogs/item_drag.h"

#include <utility>

#include "platform/window/cursor.h"
#include "platform/window/input.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

constexpr int dragCursor = 17;

}  // namespace

void ItemDrag::begin(int id) {
    ItemList from = list(id);
    int column = 0;
    const int item = from.clickedItem(column);
    if (item == 0 || column > 1) return;  // only the first column can be dragged
    from.highlight(item, true);
    from.handled();
    from_ = id;
    item_ = item;
    setCapture(dialog_);
    follow();
}

void ItemDrag::follow() {
    setCursor({.id = dragCursor});
    for (int target : targets_) list(target).mark(list(target).placeAt(mousePosition()));
}

void ItemDrag::letGo() {
    list(std::exchange(from_, 0)).highlight(item_, false);
    for (int target : targets_) list(target).mark(std::nullopt);
    setCursor({.id = arrowCursor});
}

ItemDrag::Drop ItemDrag::finish() {
    Drop drop{from_, item_, 0, 0};
    for (int target : targets_) {
        const auto before = list(target).placeAt(mousePosition());
        if (before) drop = {from_, item_, target, *before};
    }
    letGo();
    releaseCapture();
    return drop;
}

bool ItemDrag::handle(unsigned message, const std::function<void(const Drop&)>& drop) {
    if (from_ == 0) return false;
    switch (message) {
        case WM_MOUSEMOVE:
        case WM_SETCURSOR:
            follow();
            return true;
        case WM_LBUTTONUP: {
            const Drop end = finish();
            if (end.to == end.from)
                list(end.to).move(end.item, end.before);
            else
                drop(end);
            return true;
        }
        case WM_CAPTURECHANGED:  // another window has captured the mouse
            letGo();
            return true;
        default:
            return false;
    }
}

}  // namespace rowvane
