#pragma once

#include <cstddef>
#include <forward_list>
#include <optional>
#include <string>
#include <string_view>

namespace rowvane {

// The kinds of tokens in definitions, expressions and requests. The kind never depends on the context: what
// looks like a date is a date, never three numbers.
enum class TokenKind : signed char {
    Malformed = -1,     // a string without a closing quote; no request accepts it
    Word = 0,           // letters, digits, "_", "$", and dots inside: print.margin.left
    Operator = 1,       // one character, or <= <> >=; never a parenthesis or quote
    Integer = 3,        // digits
    Number = 4,         // with a point or an exponent: 1.5, .5, 1e9
    Decimal = 5,        // a number with the suffix d, which is part of the text: 1.50d
    String = 6,         // in " or '; the text is without quotes, and its escapes are resolved
    Dot = 7,            // between "#2", "]", ")" or "*" and an attribute
    OpenParen = 9,      // (
    CloseParen = 10,    // )
    End = 12,           // the end of the text
    ColumnNumber = 15,  // "#" and digits; the text is the digits
    Date = 16,          // yyyy-mm-dd
    Time = 17,          // hh:mm:ss or hh:mm:ss:ffffff
    DateTime = 18,      // a date, one space, a time
    Rest = 20,          // the remaining text without leading white space
};

// Reads the tokens of a text in order. A request takes the next token only if it has the requested kind;
// otherwise, the token remains for the next request. The texts of tokens are views into the text, which must
// outlive them. Only strings with escapes are stored in the stream.
class TokenStream {
 public:
    using Text = std::optional<std::u16string_view>;

    explicit TokenStream(std::u16string_view text) : text_(text) {}
    TokenStream(const TokenStream&) = delete;
    TokenStream& operator=(const TokenStream&) = delete;

    // Takes the next token if it is of this kind, and returns its text, which can be empty.
    Text next(TokenKind kind);
    // Takes the next token if it is of this kind.
    bool match(TokenKind kind) { return next(kind).has_value(); }
    // Takes the next token if it is this operator.
    bool matchOperator(std::u16string_view sign);
    // Takes the next token if it is this word, in any case.
    bool matchWord(std::u16string_view word);
    // Undoes the last request that took a token.
    void pushBack();

    TokenKind peek() { return scanned().kind; }
    std::u16string_view peekText() { return scanned().text(); }

    // Returns the offset after the last token taken. The stream can always return to it with rewind(). The
    // text between two marks is the text that was read in between.
    std::size_t mark() const { return position_; }
    void rewind(std::size_t mark);

    // Returns the character directly after the last token, even if it is white space, or 0 at the end.
    char16_t nextCharacter() const { return position_ < text_.size() ? text_[position_] : u'\0'; }
    // Returns the unread text after the last token, including white space.
    std::u16string_view rest() const { return text_.substr(position_); }

    // The line and column, from 1, of the first token that wasn't taken.
    struct Place {
        std::size_t line;
        std::size_t column;
    };
    Place place();

 private:
    struct Token {
        TokenKind kind = TokenKind::End;
        std::size_t start = 0;
        std::size_t end = 0;
        const char16_t* textFirst = nullptr;
        const char16_t* textLast = nullptr;

        std::u16string_view text() const {
            return {textFirst, static_cast<std::size_t>(textLast - textFirst)};
        }
    };

    const Token& scanned() {
        if (!hasToken_) scan();
        return token_;
    }
    void scan();
    void finish(TokenKind kind, std::size_t end, std::size_t textStart, std::size_t textEnd);
    void scanNumber(std::size_t start);
    void scanString(std::size_t start);
    std::size_t timeEnd(std::size_t start) const;
    std::size_t digitsEnd(std::size_t at) const;
    bool digitAt(std::size_t at) const { return at < text_.size() && text_[at] >= u'0' && text_[at] <= u'9'; }
    bool isAttributeDot(std::size_t at) const;

    std::u16string_view text_;
    std::size_t position_ = 0;  // after the last token taken
    std::size_t last_ = 0;      // position_ before the last token was taken
    bool hasToken_ = false;     // token_ is the next token after position_
    Token token_;
    std::forward_list<std::u16string> unescaped_;
};

// Resolves the escapes of a quoted text: ~n ~r ~t, and character codes such as ~242, ~hF2 or ~o362. Any other
// character after "~" is literal.
std::u16string unescapeSyntax(std::u16string_view text);
// Appends a text with escapes, so that it can be read back from between double quotes. "~" is inserted before
// ", \ and ~.
void appendEscapedSyntax(std::u16string& out, std::u16string_view text);
// Appends a text with escapes and double quotes.
void appendQuotedSyntax(std::u16string& out, std::u16string_view text);

}  // namespace rowvane
