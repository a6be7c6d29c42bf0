#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "expr/text_pieces.h"

namespace rowvane {

class RVInstance;

// Markup, attributes and addresses that a definition adds to its pages. What their author wrote goes out as
// it stands. Data can't leave the place where the author put it, and can't run anything.

// The text of an object whose value is markup.
std::u16string pageMarkup(const TextPieces&);
// That of a label, in which its author marks an access key, "&File", and writes "&&" for a "&".
std::u16string labelMarkup(TextPieces);

// The same markup for readers of XML: everything is closed, and of the characters with names only the five of
// XML stay.
std::u16string markupAsXml(std::u16string_view);

// "title=\"Big\" onclick=\"…\"", as names with their values.
using MarkupAttributes = std::vector<std::pair<std::u16string, std::u16string>>;
MarkupAttributes appendedAttributes(const RVInstance&, const RVAttribute& appended);

// Where a link leads, or where a picture or a script comes from; empty when data would run something there.
// In the address of a script data can only be a part of a name.
enum class AddressOf : std::uint8_t { Link, Picture, Code };
std::u16string pageAddress(const TextPieces&, AddressOf);

}  // namespace rowvane
