#pragma once

#include <memory>
#include <string>

#include "platform/draw/canvas.h"
#include "platform/window/window.h"

namespace rowvane {

// An item of a list that its dialog draws (LBS_OWNERDRAW, CBS_OWNERDRAW): see WM_DRAWITEM. Its background is
// there; after an answer of 0 the list draws the text of the item as usual.
struct ListItem {
    Canvas& canvas;
    Rect place;
    const std::u16string& text;
    LParam data;
    const RealFont& font;
    Color ink;
};

// "LISTBOX": a column of texts, or, with a column width, rows of cells as in a gallery. "COMBOBOX": a field
// with a list below it, into which people can type with CBS_DROPDOWN. "TABS": the tabs above the pages of a
// dialog, to which the messages of a list box go.
enum class ListKind : std::uint8_t { ListBox, ComboBox, Tabs };
std::unique_ptr<Control> makeList(WindowHandle window, ListKind kind);

}  // namespace rowvane
