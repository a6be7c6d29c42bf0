#include "html/markup.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <utility>

#include "platform/text/text.h"

namespace rowvane {

namespace {

using AsciiSigns = std::array<bool, 0x80>;

// All but control characters and these.
constexpr AsciiSigns plainSigns(std::u16string_view special) {
    AsciiSigns plain{};
    for (char16_t unit = 0; unit < plain.size(); ++unit) {
        const bool isControl = unit < u' ' && unit != u'\t' && unit != u'\n' && unit != u'\r';
        plain[unit] = !isControl && unit != 0x7F && special.find(unit) == special.npos;
    }
    return plain;
}

bool isIn(const AsciiSigns& plain, char16_t unit) {
    return unit < plain.size() ? plain[unit] : unit >= 0xA0 && unit < 0xFFFE;
}

void appendMarkup(std::u16string& out, std::u16string_view text, const AsciiSigns& plain) {
    for (auto at = text.begin(); at != text.end(); ++at) {
        const auto end = std::find_if_not(at, text.end(), [&](char16_t unit) { return isIn(plain, unit); });
        out.append(at, end);
        if ((at = end) == text.end()) return;
        constexpr std::pair<char16_t, std::u16string_view> escapes[] = {
            {u'&', u"&amp;"}, {u'<', u"&lt;"},   {u'>', u"&gt;"},  {u'"', u"&quot;"},
            {u'\t', u"&#9;"}, {u'\n', u"&#10;"}, {u'\r', u"&#13;"}};
        const auto escape = std::ranges::find(escapes, *at, &std::pair<char16_t, std::u16string_view>::first);
        out += escape == std::end(escapes) ? u"\uFFFD" : escape->second;  // pages have no place for others
    }
}

}  // namespace

void appendEscaped(std::u16string& out, std::u16string_view text) {
    static constexpr AsciiSigns plain = plainSigns(u"&<>\"");
    appendMarkup(out, text, plain);
}

void appendEscapedValue(std::u16string& out, std::u16string_view text) {
    static constexpr AsciiSigns plain = plainSigns(u"&<>\"\t\n\r");
    appendMarkup(out, text, plain);
}

void appendEscapedLines(std::u16string& out, std::u16string_view text) {
    for (std::size_t end; (end = text.find_first_of(u"\r\n")) != text.npos;) {
        appendEscaped(out, text.substr(0, end));
        out += u"<br>";
        text.remove_prefix(text.substr(end).starts_with(u"\r\n") ? end + 2 : end + 1);
    }
    appendEscaped(out, text);
}

void appendScriptText(std::u16string& out, std::u16string_view text) {
    appendScriptLetters(out += u'"', text);
    out += u'"';
}

void appendScriptLetters(std::u16string& out, std::u16string_view part) {
    constexpr std::u16string_view digits = u"0123456789ABCDEF";
    static constexpr AsciiSigns plain = plainSigns(u"\"\\<>&'\t\n\r");
    char16_t piece[512];
    std::size_t length = 0;
    for (char16_t unit : part) {
        constexpr std::size_t longest = 6;
        if (length + longest > std::size(piece)) out.append(piece, std::exchange(length, 0));
        if (unit < plain.size() && plain[unit]) {
            piece[length++] = unit;
            continue;
        }
        piece[length++] = u'\\';
        piece[length++] = u'u';
        for (int shift = 12; shift >= 0; shift -= 4) piece[length++] = digits[unit >> shift & 15];
    }
    out.append(piece, length);
}

void appendCssText(std::u16string& out, std::u16string_view text, std::u16string_view special) {
    for (std::size_t i = 0; i < text.size();) {
        const Character character = characterAt(text, i);
        const bool isPlain = character.code >= U' ' && character.code < 0x7F && character.code != U'<' &&
                             character.code != U'>' && character.code != U'&' &&
                             special.find(text[i]) == special.npos;
        i += character.length;
        if (isPlain) {
            out += static_cast<char16_t>(character.code);
            continue;
        }
        char escape[12];
        out.append(escape, escape + std::snprintf(escape, sizeof escape, "\\%X ",
                                                  static_cast<unsigned>(character.code)));
    }
}

void appendUrlEncoded(std::u16string& out, std::u16string_view text) {
    constexpr std::u16string_view digits = u"0123456789ABCDEF", plain = u"-._~";
    for (unsigned char byte : toUtf8(text)) {
        const char16_t unit = byte;
        if (unit < 0x80 && (isLetterOrDigit(unit) || plain.find(unit) != plain.npos)) {
            out += unit;
        } else {
            out += u'%';
            out += digits[byte >> 4];
            out += digits[byte & 15];
        }
    }
}

std::u16string base64(std::string_view bytes) {
    constexpr char16_t digits[] = u"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    std::u16string text;
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (std::size_t at = 0; at < bytes.size(); at += 3) {
        const std::size_t count = std::min<std::size_t>(3, bytes.size() - at);
        std::uint32_t bits = 0;
        for (std::size_t i = 0; i < 3; ++i)
            bits = bits << 8 | (i < count ? static_cast<unsigned char>(bytes[at + i]) : 0u);
        for (std::size_t i = 0; i < 4; ++i) text += i <= count ? digits[bits >> (18 - 6 * i) & 63] : u'=';
    }
    return text;
}

}  // namespace rowvane
