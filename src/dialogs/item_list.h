#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/window/window.h"

namespace rowvane {

class RVInstance;

// A list of texts in a dialog: a control that shows one of the library's own reports, "typ(crosstab)". Items
// count from 1. Where the control is gone, the list is empty.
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
    // Answers its place, which is the end for one beyond it.
    int insert(int before, std::u16string_view text);
    void remove(int item);
    void move(int item, int before);
    void highlight(int item, bool on);

    // The item that people clicked, while the dialog hears of it; 0 for none. `column` gets what stands
    // there.
    int clickedItem(int& column) const;
    // Keeps the list from doing anything about it.
    void handled();

    // Before which item something would be dropped; none outside the list.
    std::optional<int> placeAt(Point onScreen) const;
    // Shows that place with a line.
    void mark(std::optional<int> before);

 private:
    int describedNumber(std::u16string_view property) const;

    WindowHandle window_;
};

}  // namespace rowvane
