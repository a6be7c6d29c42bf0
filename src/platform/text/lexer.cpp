#include "platform/text/lexer.h"

#include <algorithm>
#include <array>

#include "platform/text/text.h"

namespace rowvane {

namespace {

enum class Unit : unsigned char {
    Sign,
    Space,
    Letter,
    Digit,
    Quote,
    OpenParen,
    CloseParen,
    Dot,
    Hash,
    Foreign
};

constexpr std::array<Unit, 128> units = [] {
    std::array<Unit, 128> table{};
    for (char16_t c = 9; c <= 13; ++c) table[c] = Unit::Space;
    table[u' '] = Unit::Space;
    for (char16_t c = u'a'; c <= u'z'; ++c) table[c] = table[c - 32] = Unit::Letter;
    table[u'_'] = Unit::Letter;
    for (char16_t c = u'0'; c <= u'9'; ++c) table[c] = Unit::Digit;
    table[u'"'] = table[u'\''] = Unit::Quote;
    table[u'('] = Unit::OpenParen;
    table[u')'] = Unit::CloseParen;
    table[u'.'] = Unit::Dot;
    table[u'#'] = Unit::Hash;
    return table;
}();

Unit unitOf(char16_t c) {
    return c < units.size() ? units[c] : Unit::Foreign;
}

// Returns the length of the character at `at` if it can be part of a word, otherwise 0.
std::size_t wordCharacter(std::u16string_view text, std::size_t at) {
    if (at >= text.size()) return 0;
    char16_t c = text[at];
    if (c < units.size()) return units[c] == Unit::Letter || units[c] == Unit::Digit || c == u'$';
    Character character = characterAt(text, at);
    return isLetterOrDigit(character.code) ? character.length : 0;
}

std::size_t wordEnd(std::u16string_view text, std::size_t at) {
    while (true) {
        while (std::size_t length = wordCharacter(text, at)) at += length;
        if (at >= text.size() || text[at] != u'.' || wordCharacter(text, at + 1) == 0) return at;
        ++at;
    }
}

int digitValue(char16_t c) {
    if (c >= u'0' && c <= u'9') return c - u'0';
    if (c >= u'A' && c <= u'F') return c - u'A' + 10;
    return 99;
}

}  // namespace

TokenStream::Text TokenStream::next(TokenKind kind) {
    if (kind == TokenKind::Rest) {
        std::u16string_view all = rest();
        std::size_t start = 0;
        while (start < all.size() && isSpace(all[start])) ++start;
        if (start == all.size()) return std::nullopt;
        last_ = position_;
        position_ = text_.size();
        hasToken_ = false;
        return all.substr(start);
    }
    const Token& token = scanned();
    if (token.kind != kind) return std::nullopt;
    last_ = position_;
    position_ = token.end;
    hasToken_ = false;
    return token.text();
}

bool TokenStream::matchOperator(std::u16string_view sign) {
    return peek() == TokenKind::Operator && peekText() == sign && match(TokenKind::Operator);
}

bool TokenStream::matchWord(std::u16string_view word) {
    return peek() == TokenKind::Word && equalCaseBlind(peekText(), word) && match(TokenKind::Word);
}

void TokenStream::pushBack() {
    // Usually, no other token has been read since then, so token_ is still valid.
    bool stillKnown = !hasToken_ && last_ != position_ && token_.end == position_;
    rewind(last_);
    hasToken_ = stillKnown;
}

void TokenStream::rewind(std::size_t mark) {
    position_ = last_ = std::min(mark, text_.size());
    hasToken_ = false;
}

TokenStream::Place TokenStream::place() {
    std::u16string_view read = text_.substr(0, scanned().start);
    auto line = static_cast<std::size_t>(std::count(read.begin(), read.end(), u'\n'));
    std::size_t lineStart = read.rfind(u'\n') + 1;  // npos + 1 is 0
    return {line + 1, read.size() - lineStart + 1};
}

void TokenStream::finish(TokenKind kind, std::size_t end, std::size_t textStart, std::size_t textEnd) {
    token_.kind = kind;
    token_.end = end;
    token_.textFirst = text_.data() + textStart;
    token_.textLast = text_.data() + textEnd;
}

void TokenStream::scan() {
    std::size_t at = position_;
    const std::size_t size = text_.size();
    while (at < size && (unitOf(text_[at]) == Unit::Space || (text_[at] >= 128 && isSpace(text_[at])))) ++at;
    token_.start = at;
    hasToken_ = true;
    if (at == size) return finish(TokenKind::End, at, at, at);

    switch (unitOf(text_[at])) {
        case Unit::Letter: {
            std::size_t end = wordEnd(text_, at + 1);
            return finish(TokenKind::Word, end, at, end);
        }
        case Unit::Digit:
            return scanNumber(at);
        case Unit::Quote:
            return scanString(at);
        case Unit::OpenParen:
            return finish(TokenKind::OpenParen, at + 1, at, at + 1);
        case Unit::CloseParen:
            return finish(TokenKind::CloseParen, at + 1, at, at + 1);
        case Unit::Dot:
            if (digitAt(at + 1)) return scanNumber(at);
            return finish(isAttributeDot(at) ? TokenKind::Dot : TokenKind::Operator, at + 1, at, at + 1);
        case Unit::Hash:
            if (digitAt(at + 1)) {
                std::size_t end = digitsEnd(at + 1);
                return finish(TokenKind::ColumnNumber, end, at + 1, end);
            }
            break;
        case Unit::Foreign: {
            Character character = characterAt(text_, at);
            if (isLetter(character.code)) {
                std::size_t end = wordEnd(text_, at + character.length);
                return finish(TokenKind::Word, end, at, end);
            }
            return finish(TokenKind::Operator, at + character.length, at, at + character.length);
        }
        default:
            break;
    }
    char16_t sign = text_[at];
    char16_t following = at + 1 < size ? text_[at + 1] : u'\0';
    bool pair =
        (sign == u'<' && (following == u'=' || following == u'>')) || (sign == u'>' && following == u'=');
    std::size_t end = at + (pair ? 2 : 1);
    finish(TokenKind::Operator, end, at, end);
}

std::size_t TokenStream::digitsEnd(std::size_t at) const {
    while (digitAt(at)) ++at;
    return at;
}

// Returns the end of the time at `start`, or `start` if there is none.
std::size_t TokenStream::timeEnd(std::size_t start) const {
    auto pairAt = [this](std::size_t at) { return digitsEnd(at) == at + 2; };
    auto colonAt = [this](std::size_t at) { return at < text_.size() && text_[at] == u':'; };
    if (!pairAt(start) || !colonAt(start + 2) || !pairAt(start + 3) || !colonAt(start + 5) ||
        !pairAt(start + 6)) {
        return start;
    }
    std::size_t end = start + 8;
    return colonAt(end) && digitAt(end + 1) ? digitsEnd(end + 1) : end;
}

void TokenStream::scanNumber(std::size_t start) {
    std::size_t at = digitsEnd(start);
    std::size_t digits = at - start;
    char16_t mark = at < text_.size() ? text_[at] : u'\0';
    if (digits == 4 && mark == u'-' && digitsEnd(at + 1) == at + 3 && at + 3 < text_.size() &&
        text_[at + 3] == u'-' && digitsEnd(at + 4) == at + 6) {
        std::size_t end = at + 6;
        if (end < text_.size() && text_[end] == u' ') {
            std::size_t time = timeEnd(end + 1);
            if (time != end + 1) return finish(TokenKind::DateTime, time, start, time);
        }
        return finish(TokenKind::Date, end, start, end);
    }
    if (digits == 2 && mark == u':') {
        std::size_t end = timeEnd(start);
        if (end != start) return finish(TokenKind::Time, end, start, end);
    }

    TokenKind kind = TokenKind::Integer;
    // A point belongs to the number, unless a name follows it.
    if (mark == u'.' && (digitAt(at + 1) || wordCharacter(text_, at + 1) == 0)) {
        kind = TokenKind::Number;
        at = digitsEnd(at + 1);
    }
    if (at < text_.size() && (text_[at] | 32) == u'e') {
        std::size_t power = at + 1;
        if (power < text_.size() && (text_[power] == u'+' || text_[power] == u'-')) ++power;
        if (digitAt(power)) {
            kind = TokenKind::Number;
            at = digitsEnd(power);
        }
    }
    if (at < text_.size() && (text_[at] | 32) == u'd' && wordCharacter(text_, at + 1) == 0) {
        kind = TokenKind::Decimal;
        ++at;
    }
    finish(kind, at, start, at);
}

void TokenStream::scanString(std::size_t start) {
    const char16_t quote = text_[start];
    const char16_t* const first = text_.data() + start + 1;
    const char16_t* const last = text_.data() + text_.size();
    const char16_t* at = first;
    bool escapes = false;
    while (at != last && *at != quote) {
        if (*at == u'~') {
            escapes = true;
            if (++at == last) break;
        }
        ++at;
    }
    std::size_t end = static_cast<std::size_t>(at - text_.data());
    if (at == last) return finish(TokenKind::Malformed, end, start, end);
    finish(TokenKind::String, end + 1, start + 1, end);
    if (!escapes) return;
    const std::u16string& text = unescaped_.emplace_front(unescapeSyntax(token_.text()));
    token_.textFirst = text.data();
    token_.textLast = text.data() + text.size();
}

bool TokenStream::isAttributeDot(std::size_t at) const {
    if (at == 0) return false;
    char16_t before = text_[at - 1];
    if (before == u']' || before == u')' || before == u'*') return true;
    std::size_t digits = at;
    while (digits > 0 && digitAt(digits - 1)) --digits;
    return digits < at && digits > 0 && text_[digits - 1] == u'#';
}

std::u16string unescapeSyntax(std::u16string_view text) {
    std::u16string result;
    result.reserve(text.size());
    // Reads a character code of up to `most` digits. Codes are bytes, so only the low byte of a larger number
    // is used.
    auto code = [&](std::size_t& at, int base, int most) {
        unsigned value = 0;
        for (int count = 0; count < most && at < text.size() && digitValue(text[at]) < base; ++count, ++at) {
            value = value * static_cast<unsigned>(base) + static_cast<unsigned>(digitValue(text[at]));
        }
        return static_cast<char16_t>(value & 0xFF);
    };
    for (std::size_t at = 0; at < text.size();) {
        std::size_t tilde = std::min(text.find(u'~', at), text.size());
        result.append(text, at, tilde - at);
        at = tilde + 1;
        if (at >= text.size()) {
            if (tilde < text.size()) result += u'~';
            break;
        }
        char16_t c = text[at];
        int digitAfter = at + 1 < text.size() ? digitValue(text[at + 1]) : 99;
        if (isDigit(c)) {
            result += code(at, 10, 3);
        } else if ((c | 32) == u'h' && digitAfter < 16) {
            result += code(++at, 16, 2);
        } else if ((c | 32) == u'o' && digitAfter < 8) {
            result += code(++at, 8, 3);
        } else {
            result += c == u'n' ? u'\n' : c == u'r' ? u'\r' : c == u't' ? u'\t' : c;
            ++at;
        }
    }
    return result;
}

void appendEscapedSyntax(std::u16string& out, std::u16string_view text) {
    for (char16_t c : text) {
        if (c == u'\0') {
            out += u"~000";  // a zero would end the text for some readers
            continue;
        }
        if (c == u'"' || c == u'\\' || c == u'~') out += u'~';
        out += c;
    }
}

void appendQuotedSyntax(std::u16string& out, std::u16string_view text) {
    out += u'"';
    appendEscapedSyntax(out, text);
    out += u'"';
}

}  // namespace rowvane
