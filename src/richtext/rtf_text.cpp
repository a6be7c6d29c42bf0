#include "richtext/rtf_text.h"

#include <cstdint>

namespace rowvane {

void appendRtfText(std::string& out, std::u16string_view text) {
    for (std::size_t at = 0; at < text.size(); ++at) {
        const char16_t unit = text[at];
        if (unit == u'\\' || unit == u'{' || unit == u'}') {
            out += '\\';
            out += static_cast<char>(unit);
        } else if (unit == u'\t') {
            out += "\\tab ";
        } else if (unit == u'\n') {
            out += "\\line ";
        } else if (unit == u'\r') {
            // A carriage return without a line feed is also a line break.
            if (at + 1 == text.size() || text[at + 1] != u'\n') out += "\\line ";
        } else if (unit >= u' ' && unit < 0x7F) {
            out += static_cast<char>(unit);
        } else if (unit >= 0x7F) {
            // The format uses signed 16-bit numbers. Readers that don't support them show the question mark.
            out += "\\u" + std::to_string(static_cast<std::int16_t>(unit)) + "?";
        }
    }
}

}  // namespace rowvane
