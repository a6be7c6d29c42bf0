#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

// A list of strings in a dialog. It is a control with one of the library's own reports, "typ(crosstab)".
// Items are numbered from 1. If the control no longer exists, the list is empty.
class ItemList {
 public:
    ItemList(WindowHandle dialog, int id) : window_(childWithId(dialog, id)) {}

    WindowHandle window() const { return window_; }
    RVInstance* report() const;

    int count() const;
    std::u16string text(int item, int column = 1) const;
    std::vector<std::u16string> texts() const;
    void setText(int item, std::u16string_view text, int column = 1);
    void add(std::u16string_view text) { insert(count() + 1, text); }
    // Returns the position of the new item. A position beyond the end appends it.
    int insert(int before, std::u16string_view text);
    void remove(int item);
    void move(int item, int before);
    void highlight(int item, bool on);

    // Returns the item that is being clicked, or 0. Only valid while the dialog handles the click. `column`
    // receives the column.
    int clickedItem(int& column) const;
    // Prevents the list from handling the click.
    void handled();

    // Returns the position before which an item would be dropped; nothing outside of the list.
    std::optional<int> placeAt(Point onScreen) const;
    // Shows a line at this position.
    void mark(std::optional<int> before);

 private:
    int describedNumber(std::u16string_view property) const;

    WindowHandle window_;
};

}  // namespace rowvane
