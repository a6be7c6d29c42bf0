#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "expr/text_pieces.h"

namespace rowvane {

class RVInstance;

// Functions for markup, attributes and addresses that a definition adds to its pages. Text that the author of
// the definition wrote is copied unchanged. Text from data can't end the element or attribute that contains
// it, and can't run a script.

// Returns the value of an object as markup.
std::u16string pageMarkup(const TextPieces&);
// Returns the text of a label as markup. The author marks access keys with "&" ("&File") and writes "&&" for
// "&".
std::u16string labelMarkup(TextPieces);

// Returns the same markup as well-formed XML: all elements are closed, and of the named character references,
// only those of XML remain.
std::u16string markupAsXml(std::u16string_view);

// Names and values of attributes. For example, the definition contains "title=\"Big\" onclick=\"…\"".
using MarkupAttributes = std::vector<std::pair<std::u16string, std::u16string>>;
MarkupAttributes appendedAttributes(const RVInstance&, const RVAttribute& appended);

// Returns the address of a link, picture or script. Returns an empty string if data would run a script there.
// In the address of a script, data can only be a part of a name.
enum class AddressOf : std::uint8_t { Link, Picture, Code };
std::u16string pageAddress(const TextPieces&, AddressOf);

}  // namespace rowvane
