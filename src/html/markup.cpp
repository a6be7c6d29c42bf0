/*
 * Turns UTF-16 text into the forms that markup, scripts, style sheets and addresses need, and
 * decodes character references. The markup and script functions rely on compile-time tables of the
 * ASCII characters to copy, which two shared loops apply: appendMarkup and the local
 * appendScriptLetters. The append functions only add to the end of `out`, so a caller can build a
 * page piece by piece. For decoding, referenceLength finds how far a reference extends, and
 * withoutReferences passes the name in it to characterOf.
 */
#include "html/markup.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cstdint>
#include <cstdio>
#include <utility>

#include "platform/text/text.h"
#include "xml/xml_reader.h"

namespace rowvane {

namespace {

using AsciiSigns = std::array<bool, 0x80>;

// Returns the ASCII characters that need no escape: all but control characters and those in `special`.
constexpr AsciiSigns plainSigns(std::u16string_view special) {
    AsciiSigns plain{};
    for (char16_t unit = 0; unit < plain.size(); ++unit) {
        // Tabs and line ends stay plain unless `special` names them, so attributes and scripts
        // have to list them.
        const bool isControl = unit < u' ' && unit != u'\t' && unit != u'\n' && unit != u'\r';
        plain[unit] = !isControl && unit != 0x7F && special.find(unit) == special.npos;
    }
    return plain;
}

// Beyond ASCII, the controls 0x80 to 0x9F, surrogates, U+FFFE and U+FFFF aren't plain. Surrogates
// must stop the run so that appendMarkup can check for a pair.
bool isIn(const AsciiSigns& plain, char16_t unit) {
    const bool isSurrogate = unit >= 0xD800 && unit < 0xE000;
    return unit < plain.size() ? plain[unit] : unit >= 0xA0 && unit < 0xFFFE && !isSurrogate;
}

void appendMarkup(std::u16string& out, std::u16string_view text, const AsciiSigns& plain) {
    for (std::size_t at = 0; at < text.size(); ++at) {
        const std::u16string_view rest = text.substr(at);
        // Each round copies the longest plain run, then handles the one character that stopped it.
        const auto end = std::ranges::find_if_not(rest, [&](char16_t unit) { return isIn(plain, unit); });
        out.append(rest.begin(), end);
        at += static_cast<std::size_t>(end - rest.begin());
        if (at == text.size()) return;
        if (characterAt(text, at).length == 2) {
            // Copies both units of a pair; `at++` and the step of the loop together pass them.
            out.append(text, at++, 2);
            continue;
        }
        constexpr std::pair<char16_t, std::u16string_view> escapes[] = {
            {u'&', u"&amp;"}, {u'<', u"&lt;"},   {u'>', u"&gt;"},  {u'"', u"&quot;"},
            {u'\t', u"&#9;"}, {u'\n', u"&#10;"}, {u'\r', u"&#13;"}};
        const auto escape =
            std::ranges::find(escapes, text[at], &std::pair<char16_t, std::u16string_view>::first);
        // Replace the characters that pages can't contain.
        out += escape == std::end(escapes) ? u"\uFFFD" : escape->second;
    }
}

void appendScriptLetters(std::u16string& out, std::u16string_view part, const AsciiSigns& plain) {
    constexpr std::u16string_view digits = u"0123456789ABCDEF";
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

// Returns the character for the name of a reference, such as "amp", "#233" or "#xE9", or an empty string if
// it is unknown.
std::u16string characterOf(std::u16string_view name) {
    std::u16string character;
    if (!name.starts_with(u'#')) {
        if (const char16_t known = htmlCharacter(name)) character = known;
        return character;
    }
    const bool isHex = startsWithCaseBlind(name, u"#x");
    const std::string digits = toUtf8(name.substr(isHex ? 2 : 1));
    const char* const last = digits.data() + digits.size();
    std::uint32_t code = 0;
    const auto [end, error] = std::from_chars(digits.data(), last, code, isHex ? 16 : 10);
    const bool isCharacter = code > 0 && code <= 0x10FFFF && (code < 0xD800 || code > 0xDFFF);
    // The whole name must be digits: "#xE9" gives 233, but "#12x" stops before `last` and yields
    // nothing. Zero, surrogates, and values that overflow or exceed 0x10FFFF are rejected, too.
    if (error == std::errc() && end == last && isCharacter) appendCharacter(character, code);
    return character;
}

}  // namespace

void appendEscaped(std::u16string& out, std::u16string_view text) {
    static constexpr AsciiSigns plain = plainSigns(u"&<>\"");
    appendMarkup(out, text, plain);
}

void appendEscapedLines(std::u16string& out, std::u16string_view text) {
    for (std::size_t end; (end = text.find_first_of(u"\r\n")) != text.npos;) {
        appendEscaped(out, text.substr(0, end));
        out += u"<br>";
        // "\r\n" counts as one line end, so "a\r\nb" becomes "a<br>b".
        text.remove_prefix(text.substr(end).starts_with(u"\r\n") ? end + 2 : end + 1);
    }
    appendEscaped(out, text);
}

void appendAttribute(std::u16string& out, std::u16string_view name, std::u16string_view value) {
    static constexpr AsciiSigns plain = plainSigns(u"&<>\"\t\n\r");
    // Only the value is escaped; the name is copied as it is.
    appendMarkup(out.append(u" ").append(name).append(u"=\""), value, plain);
    out += u'"';
}

void appendScriptText(std::u16string& out, std::u16string_view text) {
    appendScriptLetters(out += u'"', text);
    out += u'"';
}

void appendScriptLetters(std::u16string& out, std::u16string_view part) {
    // Both kinds of quotes are listed, so the letters fit into either kind of literal. A raw line
    // end would break a literal.
    static constexpr AsciiSigns plain = plainSigns(u"\"\\<>&'\t\n\r");
    appendScriptLetters(out, part, plain);
}

void appendScriptValue(std::u16string& out, std::u16string_view value) {
    static constexpr AsciiSigns plain = plainSigns(u" !\"#$%&'()*+,-./:;<=>?@[\\]^_`{|}~\t\n\r");
    const bool isNumber = !value.empty() && value.find_first_not_of(u"0123456789.-") == value.npos &&
                          value.find(u'-', 1) == value.npos;
    isNumber ? void(out += value) : appendScriptLetters(out, value, plain);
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
        // The blank ends the escape; without it, a following hex digit would be read as part of
        // the number. "<b" becomes "\3C b". The longest escape, "\10FFFF ", takes eight characters
        // and a terminator.
        char escape[12];
        out.append(escape, escape + std::snprintf(escape, sizeof escape, "\\%X ",
                                                  static_cast<unsigned>(character.code)));
    }
}

void appendUrlEncoded(std::u16string& out, std::u16string_view text) {
    constexpr std::u16string_view digits = u"0123456789ABCDEF", plain = u"-._~";
    for (unsigned char byte : toUtf8(text)) {
        const char16_t unit = byte;
        // Bytes from 0x80 are parts of longer characters and must not be tested as letters. "é" is
        // two bytes in UTF-8 and becomes "%C3%A9".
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
    // Each group of three bytes, even an incomplete one, gives four characters: 4 bytes need 8.
    text.reserve((bytes.size() + 2) / 3 * 4);
    for (std::size_t at = 0; at < bytes.size(); at += 3) {
        const std::size_t count = std::min<std::size_t>(3, bytes.size() - at);
        std::uint32_t bits = 0;
        for (std::size_t i = 0; i < 3; ++i)
            bits = bits << 8 | (i < count ? static_cast<unsigned char>(bytes[at + i]) : 0u);
        // `count` bytes fill `count + 1` digits, and "=" pads the rest. The single byte "M" (0x4D)
        // gives the digits 19 and 16, so "TQ==".
        for (std::size_t i = 0; i < 4; ++i) text += i <= count ? digits[bits >> (18 - 6 * i) & 63] : u'=';
    }
    return text;
}

std::size_t referenceLength(std::u16string_view text) {
    if (!text.starts_with(u'&')) return 0;
    const std::size_t start = text.substr(1).starts_with(u'#') ? 2 : 1;
    std::size_t end = start;
    while (end < text.size() && text[end] < 0x80 && isLetterOrDigit(text[end])) ++end;
    // Checks only the form, not whether the name is known. "&amp;" gives 5; "&#;" has no name and
    // "&amp" no semicolon, so both give 0.
    return end > start && end < text.size() && text[end] == u';' ? end + 1 : 0;
}

std::u16string withoutReferences(std::u16string_view text) {
    std::u16string result;
    // Decoded characters go to `result` and aren't scanned again, so "&amp;lt;" becomes "&lt;" and
    // not "<".
    for (std::size_t at; (at = text.find(u'&')) != text.npos;) {
        result += text.substr(0, at);
        text.remove_prefix(at);
        const std::size_t length = referenceLength(text);
        const std::u16string character = length > 0 ? characterOf(text.substr(1, length - 2)) : u"";
        result += character.empty() ? u"&" : character;
        // After an unknown reference only the "&" is consumed, so its name follows as ordinary
        // text.
        text.remove_prefix(character.empty() ? 1 : length);
    }
    return result.append(text);
}

}  // namespace rowvane
