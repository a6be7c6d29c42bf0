#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/attributes/expr_root.h"

namespace rowvane {

class ElementWriter;
class RVInstance;

// Markup in values and attributes that a definition adds to the elements of its page. What stands in the
// definition is its author's; from data only what can't do anything passes.

// Text with such elements as "<b>", the others as text. All elements that it opens are closed.
std::u16string harmlessMarkup(std::u16string_view);

// The same markup for readers of XML: "<br>" ends, and of the characters with names only the five of XML
// stay.
std::u16string markupAsXml(std::u16string_view);

// "title=\"Big\" onclick=\"…\"", or the same that a column holds.
void writeAppendedAttributes(ElementWriter&, const RVInstance&, const RVAttribute& appended);

}  // namespace rowvane
