#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/values/cell_value.h"
#include "platform/values/number_text.h"

namespace rowvane {

class RVInstance;

// Typed texts on their way into an item. Rows from 0, columns from 1; no text means no value. Neither does an
// empty one where the column says so, but its rule and message read what stands in the field.

enum class TextChecks : std::uint8_t {
    All,
    Imported,          // but the text doesn't come through the mask of the cell
    WithoutEditRules,  // those of the column object don't count: rich text
};

struct CheckedText {
    bool mayLeave = true;  // false: the user has to stay
    bool refused = false;
    bool ownerWasAsked = false;  // about a text that doesn't fit; it may have changed anything
    // Only one that differs from the item's, which may be null; a text is lent from the given one.
    std::optional<CellValue> value;
};

// Converts a text for a column and checks it: width, number range, date, the column's list and its validation
// rule. When something fails, the owner is asked, and then the user told.
CheckedText rvItemSetFromText(RVInstance&, std::optional<std::u16string_view> text, int row, int column,
                              TextChecks = TextChecks::All, NumberForm = NumberForm::Regional);

// What the owner wants done about a text that doesn't fit. Without an answer the user is told why, by the
// message of the column if no reason is given.
enum class ItemErrorAnswer : std::uint8_t {
    Told,         // refuse; the user has seen the message
    Refuse,       // without a message
    Accept,       // take the value all the same
    RefuseLeave,  // without a message, and let the user go on
};
ItemErrorAnswer rvItemError(RVInstance&, std::optional<std::u16string_view> text, int row, int column,
                            bool required, std::u16string reason = {});

// Shows the owner a checked text before the item has it.
enum class HostConsent : std::uint8_t {
    Given,
    GivenElsewhere,  // but he has moved rows meanwhile: who goes on looks for the record
    Refused,
    RefusedLeave,
};
HostConsent askHostAboutItem(RVInstance&, int row, int column, std::u16string_view text);

}  // namespace rowvane
