#pragma once

#include <glib.h>

#include <string>

// Convert between UTF-16, which the library uses, and UTF-8, which GTK uses.

inline std::string toUtf8(const char16_t* text) {
    if (!text) return {};
    std::string result;
    for (; *text; ++text) {
        gunichar character = *text;
        const bool isPair = *text >= 0xD800 && *text < 0xDC00 && text[1] >= 0xDC00 && text[1] < 0xE000;
        if (isPair) {
            character = 0x10000 + ((text[0] - 0xD800u) << 10) + (text[1] - 0xDC00u);
            ++text;
        }
        if (character >= 0xD800 && character < 0xE000) character = 0xFFFD;  // a single surrogate
        char bytes[6];
        result.append(bytes, static_cast<std::size_t>(g_unichar_to_utf8(character, bytes)));
    }
    return result;
}

inline std::u16string toUtf16(const char* text) {
    std::u16string result;
    for (; text && *text; text = g_utf8_next_char(text)) {
        const gunichar character = g_utf8_get_char(text);
        if (character >= 0x10000) {
            result += static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10));
            result += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
        } else {
            result += static_cast<char16_t>(character);
        }
    }
    return result;
}
