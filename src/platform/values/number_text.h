#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace rowvane {

// With which marks a number is written.
enum class NumberForm : std::uint8_t {
    Regional,    // as people type it, by their settings
    Invariant,   // "." and "," in groups: programs, documents
    Either,      // literals of definitions: "." without groups, otherwise as people type it
    TypedFirst,  // the other way round: "1.000" is a thousand where people type it so, "0.5" is a half
                 // everywhere
};

struct PlainNumber {
    std::u16string text;  // with "." and without groups, as textToDouble() and shrDecimalFromText() read it
    bool isValid;         // nothing but a number stood there; otherwise they read what can be read
};

// Checks a text and makes it readable in one step: sign, digits, perhaps in groups of three, one decimal
// mark, exponent, with blanks around them.
PlainNumber shrNumberTextPrepare(std::u16string_view text, NumberForm form = NumberForm::Regional);

// Whether the user may type this character between groups of three digits.
bool isGroupMark(char16_t);
// Removes all group marks from a number in which they no longer separate groups of three digits: "12,34"
// becomes "1234". The caret stays between the same digits.
void removeBrokenGroups(std::u16string& number, std::size_t& caret);

}  // namespace rowvane
