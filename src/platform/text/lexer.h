#pragma once

#include <cstddef>
#include <forward_list>
#include <optional>
#include <string>
#include <string_view>

namespace rowvane {

// The kinds of token in definitions, expressions and requests. Every text has one reading: what looks like a
// date is a date, never three numbers.
enum class TokenKind : signed char {
    Malformed = -1,     // a string without its end; fits no request
    Word = 0,           // letters, digits, "_", "$" and inner dots: print.margin.left
    Operator = 1,       // one sign, or <= <> >=; never a parenthesis or quote
    Integer = 3,        // digits
    Number = 4,         // with a point or an exponent: 1.5, .5, 1e9
    Decimal = 5,        // a number with the suffix d, which stays in the text: 1.50d
    String = 6,         // in " or '; the text comes without them, escapes undone
    Dot = 7,            // between "#2", "]", ")" or "*" and an attribute
    OpenParen = 9,      // (
    CloseParen = 10,    // )
    End = 12,           // the end of the text
    ColumnNumber = 15,  // "#" and digits; the text is the digits
    Date = 16,          // yyyy-mm-dd
    Time = 17,          // hh:mm:ss or hh:mm:ss:ffffff
    DateTime = 18,      // a date, one blank, a time
    Rest = 20,          // all that is left, after white space
};

// Reads the tokens of a text one after another. A token is taken only by asking for its kind; otherwise it
// stays for the next request. Token texts are views into the text, which therefore has to outlive them; only
// a string with escapes gets memory of its own, kept by the stream.
class TokenStream {
 public:
    using Text = std::optional<std::u16string_view>;

    explicit TokenStream(std::u16string_view text) : text_(text) {}
    TokenStream(const TokenStream&) = delete;
    TokenStream& operator=(const TokenStream&) = delete;

    // The next token's text if the token is of this kind (an empty string is a token too).
    Text next(TokenKind kind);
    // Takes the next token if it is of this kind.
    bool match(TokenKind kind) { return next(kind).has_value(); }
    // Takes the next token if it is this operator.
    bool matchOperator(std::u16string_view sign);
    // Takes the next token if it is this word, in any case.
    bool matchWord(std::u16string_view word);
    // Gives the token taken last back, as if it had not been asked for.
    void pushBack();

    TokenKind peek() { return scanned().kind; }
    std::u16string_view peekText() { return scanned().text(); }

    // The offset behind the last token taken. The stream can return to it, however much was read in between,
    // and the text between two of them is what was read.
    std::size_t mark() const { return position_; }
    void rewind(std::size_t mark);

    // The character right behind the last token, white space included; 0 at the end.
    char16_t nextCharacter() const { return position_ < text_.size() ? text_[position_] : u'\0'; }
    // What follows the last token, as it stands.
    std::u16string_view rest() const { return text_.substr(position_); }

    // Where reading stopped: at the first token that nobody took. Both count from 1.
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
    std::size_t position_ = 0;  // behind the last token taken
    std::size_t last_ = 0;      // position_ before it was taken
    bool hasToken_ = false;     // token_ is the one that follows position_
    Token token_;
    std::forward_list<std::u16string> unescaped_;
};

// Undoes the escapes of a quoted text: ~n ~r ~t, a character code as ~242, ~hF2 or ~o362; any other character
// after "~" stands for itself.
std::u16string unescapeSyntax(std::u16string_view text);
// Appends a text so that it reads back the same between double quotes: "~" goes before every ", \ and ~.
void appendEscapedSyntax(std::u16string& out, std::u16string_view text);
// The same with the quotes around it.
void appendQuotedSyntax(std::u16string& out, std::u16string_view text);

}  // namespace rowvane
