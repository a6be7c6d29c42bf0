#pragma once

#include <string>
#include <string_view>

namespace rowvane {

// Appends text to a document in Rich Text Format. Escapes characters with a special meaning and characters
// that aren't ASCII, and converts tabs and line breaks.
void appendRtfText(std::string& out, std::u16string_view text);

}  // namespace rowvane
