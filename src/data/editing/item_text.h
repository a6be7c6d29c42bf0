#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/values/cell_value.h"
#include "platform/values/number_text.h"

namespace rowvane {

class RVInstance;

// Checks text before it is stored in an item. Rows start at 0, columns at 1. A missing text stands for null.
// An empty string also does if the column specifies this, but the validation rule and its message still read
// the empty string.

enum class TextChecks : std::uint8_t {
    All,
    Imported,          // all, but the text wasn't typed through the mask of the cell
    WithoutEditRules,  // ignores the rules of the column object, for rich text
};

struct CheckedText {
    bool mayLeave = true;  // false: the user must stay in the cell
    bool refused = false;
    bool ownerWasAsked = false;  // about invalid text; the event handler may have changed anything
    bool isRounded = false;      // as in TextValue
    // Only set if the new value differs from the item. It can be null. A string refers to the characters of
    // the given text.
    std::optional<CellValue> value;
};

// Converts text to the type of a column and checks it: its length, number range or date, the list of the
// column, and its validation rule. If a check fails, asks the host program, and then notifies the user.
CheckedText rvItemSetFromText(RVInstance&, std::optional<std::u16string_view> text, int row, int column,
                              TextChecks = TextChecks::All, NumberForm = NumberForm::Regional);

// Asks the host program what to do with invalid text. If it doesn't handle the event, shows the reason to the
// user, or the message of the column if no reason is given. `advice` is added to the default message.
enum class ItemErrorAnswer : std::uint8_t {
    Told,         // refuse it; the user has seen a message
    Refuse,       // refuse it without a message
    Accept,       // store the value nevertheless
    RefuseLeave,  // refuse it without a message, but let the user leave the cell
};
ItemErrorAnswer rvItemError(RVInstance&, std::optional<std::u16string_view> text, int row, int column,
                            bool required, std::u16string reason = {}, const std::u16string& advice = {});

// Asks the host program whether a checked text may be stored in the item.
enum class HostConsent : std::uint8_t {
    Given,
    GivenElsewhere,  // yes, but rows have moved: the caller must find the record again
    Refused,
    RefusedLeave,
};
HostConsent askHostAboutItem(RVInstance&, int row, int column, std::u16string_view text);

}  // namespace rowvane
