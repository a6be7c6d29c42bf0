#pragma once

#include <optional>
#include <string>

namespace rowvane {

class RVInstance;
struct RowIdentity;

// Accepts the pending edit of the current cell: converts and checks the text, asks the host program, and
// stores the value in the item. `text` replaces the text of the editor; "null!" stands for null. Returns
// false if the user must stay in the cell.
//
// Call it before every operation that needs the final value, such as leaving the cell, moving rows, or an
// update.
bool acceptText(RVInstance&, std::optional<std::u16string> text = std::nullopt);

// Accepts the pending edits of all controls that show the same rows, except for edits in the row `except`.
// Returns false if the user must stay in one of the cells.
bool acceptAllTexts(RVInstance&, int except = -1);

// Called when an item was set. If an event handler sets the item about which it is being asked, this value
// remains, even if the handler refuses the text.
void itemWasSet(const RowIdentity&, int column);

// Discards the typed text, without changing the editor. Returns false if there is no pending edit.
bool discardTypedText(RVInstance&);
// Discards the pending edit, and displays the item of the current cell in the editor.
void rvCurrentEditReload(RVInstance&);

}  // namespace rowvane
