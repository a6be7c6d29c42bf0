#pragma once

#include <memory>
#include <string>

#include "platform/draw/canvas.h"
#include "platform/window/window.h"

namespace rowvane {

// The parameter of WM_DRAWITEM: an item of a list that its dialog draws (LBS_OWNERDRAW, CBS_OWNERDRAW). The
// background is already drawn. If the dialog returns 0, the list draws the text of the item.
struct ListItem {
    Canvas& canvas;
    Rect place;
    const std::u16string& text;
    LParam data;
    const RealFont& font;
    Color ink;
};

// The lists of the window classes "LISTBOX", "COMBOBOX" and "TABS".
// - A list box shows a column of items, or with a column width, rows of cells as in a gallery.
// - A combo box is a field with a drop-down list. With CBS_DROPDOWN, the user can type in the field.
// - Tabs are above the pages of a dialog. They use the messages of a list box.
enum class ListKind : std::uint8_t { ListBox, ComboBox, Tabs };
std::unique_ptr<Control> makeList(WindowHandle window, ListKind kind);

}  // namespace rowvane
