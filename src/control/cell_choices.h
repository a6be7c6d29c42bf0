#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/editing/drop_down_report.h"

namespace rowvane {

enum class RVEditStyleKind : std::uint8_t;

// Returns how a cell is edited. In query mode, some columns take criteria as plain text, whatever their
// style. The first row may contain lists for the sort order.
RVEditStyleKind rvColumnEditStyle(const RVInstance&, const RVColumnGob&, int row);

// The entries of the radio buttons or of the list in the current cell.
struct CellChoices {
    std::vector<DropDownReport::Choice> entries;
    int chosen = -1;

    // Returns the entry that the typed letters select, or -1. Letter case is ignored. An entry that equals
    // the text precedes entries that only begin with it. A single letter selects the next entry after the
    // chosen one, so that the user can step through all entries with this letter.
    int byLetters(std::u16string_view typed) const;
};
CellChoices choicesOf(RVInstance&, const RVColumnGob&);

// The value of the current item before the user chooses another one.
class ItemBefore {
 public:
    ItemBefore() = default;
    explicit ItemBefore(const RVInstance&);
    // Restores the value. The event handler can refuse it, but the value isn't validated again.
    void restore(RVInstance&) const;

 private:
    CellValue value_;
    std::u16string text_;  // owns the text that value_ refers to
};

// Stores a chosen value in the current item, with the same checks and events as a typed text.
void putIntoItem(RVInstance&, const std::u16string& data);
void chooseEntry(RVInstance&, const CellChoices&, int entry);

}  // namespace rowvane
