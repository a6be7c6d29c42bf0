#include "html/markup.h"

#include <algorithm>
#include <array>
#include <utility>

#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr bool isControl(char16_t unit) {
    return (unit < u' ' && unit != u'\t' && unit != u'\n' && unit != u'\r') ||
           (unit >= 0x7F && unit < 0xA0) || unit >= 0xFFFE;
}

void appendUnit(std::u16string& out, char16_t unit) {
    switch (unit) {
        case u'&':
            out += u"&amp;";
            break;
        case u'<':
            out += u"&lt;";
            break;
        case u'>':
            out += u"&gt;";
            break;
        case u'"':
            out += u"&quot;";
            break;
        default:
            out += isControl(unit) ? u'\uFFFD' : unit;  // pages have no place for these
    }
}

}  // namespace

void appendEscaped(std::u16string& out, std::u16string_view text) {
    const auto needsEscape = [](char16_t unit) {
        return isControl(unit) || unit == u'&' || unit == u'<' || unit == u'>' || unit == u'"';
    };
    for (auto at = text.begin(); at != text.end(); ++at) {
        const auto end = std::find_if(at, text.end(), needsEscape);
        out.append(at, end);
        if ((at = end) == text.end()) return;
        appendUnit(out, *at);
    }
}

void appendEscapedLines(std::u16string& out, std::u16string_view text) {
    for (std::size_t i = 0; i < text.size(); ++i) {
        const bool isReturn = text[i] == u'\r';
        if (!isReturn && text[i] != u'\n') {
            appendUnit(out, text[i]);
            continue;
        }
        out += u"<br>";
        if (isReturn && i + 1 < text.size() && text[i + 1] == u'\n') ++i;
    }
}

void appendScriptText(std::u16string& out, std::u16string_view text) {
    constexpr std::u16string_view digits = u"0123456789ABCDEF";
    constexpr auto isPlain = [] {
        std::array<bool, 0x7F> plain{};
        for (char16_t unit = u' '; unit < 0x7F; ++unit)
            plain[unit] = std::u16string_view(u"\"\\<>&'").find(unit) == std::u16string_view::npos;
        return plain;
    }();
    char16_t piece[512] = {u'"'};
    std::size_t length = 1;
    for (char16_t unit : text) {
        constexpr std::size_t longest = 6;
        if (length + longest >= std::size(piece)) out.append(piece, std::exchange(length, 0));
        if (unit < isPlain.size() && isPlain[unit]) {
            piece[length++] = unit;
            continue;
        }
        for (char16_t sign : {u'\\', u'u', digits[unit >> 12], digits[unit >> 8 & 15], digits[unit >> 4 & 15],
                              digits[unit & 15]})
            piece[length++] = sign;
    }
    piece[length++] = u'"';
    out.append(piece, length);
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

bool isSafeAddress(std::u16string_view address) {
    // Browsers skip such signs when they look for the scheme.
    if (address.empty() || std::ranges::any_of(address, [](char16_t unit) { return unit < u' '; }) ||
        address.front() == u' ')
        return false;
    const std::size_t end = address.find_first_of(u":/?#");
    if (end == address.npos || address[end] != u':') return true;
    const std::u16string scheme = toLower(address.substr(0, end));
    return scheme == u"http" || scheme == u"https" || scheme == u"mailto";
}

}  // namespace rowvane
