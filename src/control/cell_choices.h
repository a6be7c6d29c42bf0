#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/editing/drop_down_report.h"

namespace rowvane {

enum class RVEditStyleKind : std::uint8_t;

// How people change a cell. In query mode some columns take plain criteria whatever their style, and the
// first row may be there to choose how to sort.
RVEditStyleKind rvColumnEditStyle(const RVInstance&, const RVColumnGob&, int row);

// What radio buttons and lists offer for the current cell.
struct CellChoices {
    std::vector<DropDownReport::Choice> entries;
    int chosen = -1;

    // The entry that people mean who type this, in any case; -1 for none. One that reads just so comes before
    // those that only begin with it. A single letter leads on from the chosen entry; with more of them a word
    // can be typed.
    int byLetters(std::u16string_view typed) const;
};
CellChoices choicesOf(RVInstance&, const RVColumnGob&);

// The value of the current item before people look what else there is.
class ItemBefore {
 public:
    ItemBefore() = default;
    explicit ItemBefore(const RVInstance&);
    // The owner hears of it as of any choice, but nobody checks what stood there already.
    void putBack(RVInstance&) const;

 private:
    CellValue value_;
    std::u16string text_;  // of a value that is one
};

// A value that was chosen goes into the current item like a typed text.
void putIntoItem(RVInstance&, const std::u16string& data);
void chooseEntry(RVInstance&, const CellChoices&, int entry);

}  // namespace rowvane
