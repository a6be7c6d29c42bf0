/*
 * Builds the text of a definition statement by statement, and examines attribute texts that are to
 * be inserted into it. A StatementWriter appends directly to the caller's string: the constructor
 * opens the statement, the chained methods add attributes, and the destructor closes it. So one
 * writer must be destroyed before the next statement begins in the same string. The functions for
 * attribute texts use the lexer, so that a name inside a quoted string isn't taken for an
 * attribute.
 */
#include "syntaxgen/generated_text.h"

#include <algorithm>

#include "core/definition/describe_write.h"
#include "platform/quietly.h"
#include "platform/text/lexer.h"
#include "platform/text/text.h"

namespace rowvane {

StatementWriter::StatementWriter(std::u16string& out, std::u16string_view keyword) : out_(out) {
    out_.append(u"\r\n").append(keyword) += u'(';
}

StatementWriter::~StatementWriter() {
    // Attributes leave a space behind them, as in "height=20 ". Without attributes, the text ends
    // with the opening parenthesis and nothing is removed.
    if (out_.ends_with(u' ')) out_.pop_back();
    quietly([&] { out_ += u')'; });  // if this fails, the definition is invalid and is refused
}

StatementWriter& StatementWriter::word(std::u16string_view name, std::u16string_view value) {
    // The value isn't quoted or checked, so it must already be valid in a statement, such as
    // detail or ("dept" "name").
    out_.append(name).append(u"=").append(value) += u' ';
    return *this;
}

StatementWriter& StatementWriter::number(std::u16string_view name, std::int64_t value) {
    out_.append(name) += u'=';
    writeNumber(out_, value);
    out_ += u' ';
    return *this;
}

StatementWriter& StatementWriter::yesNo(std::u16string_view name, bool value) {
    return word(name, value ? u"yes" : u"no");
}

StatementWriter& StatementWriter::quoted(std::u16string_view name, std::u16string_view text) {
    writeQuoted(out_, name, text);
    return *this;
}

StatementWriter& StatementWriter::quoted(std::u16string_view name, std::int64_t value) {
    return quoted(name, numberText(value));
}

StatementWriter& StatementWriter::attributes(std::u16string_view text) {
    if (!text.empty()) out_.append(text) += u' ';
    return *this;
}

std::u16string headerBand(int number) {
    return u"header[" + numberText(number) + u"]";
}

bool isAttributeText(std::u16string_view text) {
    TokenStream tokens(text);
    // Accepts "height=-5 visible=yes" and an empty text. A lone word, or a parenthesis that could
    // end the surrounding statement early, gives false.
    while (tokens.match(TokenKind::Word)) {
        if (!tokens.matchOperator(u"=")) return false;
        tokens.matchOperator(u"-");
        if (!tokens.match(TokenKind::String) && !tokens.match(TokenKind::Integer) &&
            !tokens.match(TokenKind::Word))
            return false;
    }
    return tokens.match(TokenKind::End);
}

std::u16string takeAttribute(std::u16string& attributes, std::u16string_view name) {
    // The tokens are read from a copy, because erasing changes the string that the caller passed.
    const std::u16string text = attributes;
    TokenStream tokens(text);
    while (tokens.peek() == TokenKind::Word) {
        const std::size_t start = tokens.mark();
        const bool isWanted = tokens.matchWord(name);
        if (!isWanted) tokens.match(TokenKind::Word);
        tokens.matchOperator(u"=");
        tokens.matchOperator(u"-");
        std::u16string value(tokens.peekText());
        tokens.match(tokens.peek());
        if (!isWanted) continue;
        // Marks are positions in the copy. They also fit the original, because nothing has been
        // erased before this first match. Later attributes with the same name stay.
        attributes.erase(start, tokens.mark() - start);
        return value;
    }
    return {};
}

bool namesEditStyle(std::u16string_view attributes) {
    constexpr std::u16string_view styles[] = {u"edit.", u"ddlb.",     u"checkbox.", u"radiobuttons.",
                                              u"ddrv.", u"editmask.", u"inkedit."};
    TokenStream tokens(attributes);
    // Malformed text ends the search too, so only the words before it count.
    for (; tokens.peek() != TokenKind::End && tokens.peek() != TokenKind::Malformed;
         tokens.match(tokens.peek()))
        if (tokens.peek() == TokenKind::Word && std::ranges::any_of(styles, [&](std::u16string_view style) {
                return startsWithCaseBlind(tokens.peekText(), style);
            }))
            return true;
    return false;
}

void writeCrosstab(std::u16string& out, const CrosstabLists& lists, std::u16string_view sourceNames) {
    StatementWriter(out, u"crosstab")
        .word(u"band", u"foreground")
        .yesNo(u"crosstabonly", true)
        .quoted(u"columns", lists.columns)
        .quoted(u"rows", lists.rows)
        .quoted(u"values", lists.values)
        .quoted(u"sourcenames", sourceNames);
}

}  // namespace rowvane
