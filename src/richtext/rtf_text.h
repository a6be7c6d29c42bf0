#pragma once

#include <string>
#include <string_view>

namespace rowvane {

// Appends a text to a document in Rich Text Format, which is ASCII throughout: what has a meaning there is
// escaped, tabs and line breaks become those of the document.
void appendRtfText(std::string& out, std::u16string_view text);

}  // namespace rowvane
