#pragma once

#include <optional>
#include <string>

namespace rowvane {

class RVInstance;

// Takes the typed text of the current cell into its item: checks and converts it, asks the owner, and stores
// it. A given text stands in for that of the editor; "null!" means no value. False when the user has to stay
// in the cell. Comes before everything that needs the user's last word: leaving a cell, moving rows, saving,
// an update.
bool acceptText(RVInstance&, std::optional<std::u16string> text = std::nullopt);

// The last word of all who type into the rows that this control shows, wherever somebody needs them as people
// see them. Those who type into the row `except` aren't asked. False when one of them has to stay in the
// cell.
bool acceptAllTexts(RVInstance&, int except = -1);

// Shows the item of the current cell in the editor again, in place of what was typed.
void rvCurrentEditReload(RVInstance&);

}  // namespace rowvane
