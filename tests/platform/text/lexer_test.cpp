#include "platform/text/lexer.h"

#include <gtest/gtest.h>

#include "platform/text/text.h"

using namespace rowvane;

namespace {

// Returns each token as "kind:text", separated by blanks.
std::string kindsAndTexts(std::u16string_view text) {
    TokenStream tokens(text);
    std::string result;
    for (TokenKind kind = tokens.peek(); kind != TokenKind::End; kind = tokens.peek()) {
        if (!result.empty()) result += ' ';
        result += std::to_string(static_cast<int>(kind)) + ":" + toUtf8(tokens.peekText());
        if (kind == TokenKind::Malformed) break;
        EXPECT_TRUE(tokens.match(kind));
    }
    return result;
}

}  // namespace

TEST(TokenStream, DistinguishesTheKindsOfTokens) {
    struct Case {
        const char16_t* text;
        const char* tokens;
    } cases[] = {
        {u"print.margin.left=10", "0:print.margin.left 1:= 3:10"},
        {u"header.1 a..b $x x$1 _y", "0:header.1 0:a 1:. 1:. 0:b 1:$ 0:x 0:x$1 0:_y"},
        {u"\u00E4nderung \U00020000x", "0:\u00E4nderung 0:\U00020000x"},
        {u"a<=b<>c>=d<e--", "0:a 1:<= 0:b 1:<> 0:c 1:>= 0:d 1:< 0:e 1:- 1:-"},
        {u"[-1]", "1:[ 1:- 3:1 1:]"},
        {u"7 7.0 .5 1e3 2E-4 1.5d 12d 3days 1.", "3:7 4:7.0 4:.5 4:1e3 4:2E-4 5:1.5d 5:12d 3:3 0:days 4:1."},
        {u"#2.width #1.5 # x", "15:2 7:. 0:width 15:1 4:.5 1:# 0:x"},
        {u"(a).b *.c a[1].d *.5", "9:( 0:a 10:) 7:. 0:b 1:* 7:. 0:c 0:a 1:[ 3:1 1:] 7:. 0:d 1:* 4:.5"},
        {u"2024-02-29 12:30:45 2024-2-9", "18:2024-02-29 12:30:45 3:2024 1:- 3:2 1:- 3:9"},
        {u"2024-02-29, 12:30:45:000123 12:30", "16:2024-02-29 1:, 17:12:30:45:000123 3:12 1:: 3:30"},
        {u"\"a'b\" 'c\"d' ''", "6:a'b 6:c\"d 6:"},
        {u"\"~\"~~~n~242~h41~o101~q\"", "6:\"~\n\u00F2AAq"},
        {u"x 'no end ~'", "0:x -1:'no end ~'"},
        {u"'ends with a tilde~", "-1:'ends with a tilde~"},
    };
    for (const Case& test : cases) EXPECT_EQ(kindsAndTexts(test.text), test.tokens);
}

TEST(TokenStream, KeepsATokenUntilItsKindIsRequested) {
    TokenStream tokens(u"width = 12");
    EXPECT_FALSE(tokens.next(TokenKind::String));
    EXPECT_EQ(tokens.next(TokenKind::Word), u"width");
    tokens.pushBack();
    std::size_t start = tokens.mark();
    EXPECT_EQ(tokens.next(TokenKind::Word), u"width");
    EXPECT_EQ(tokens.peek(), TokenKind::Operator);
    tokens.pushBack();
    EXPECT_TRUE(tokens.matchWord(u"WIDTH"));
    EXPECT_TRUE(tokens.matchOperator(u"="));
    EXPECT_EQ(tokens.next(TokenKind::Integer), u"12");
    EXPECT_TRUE(tokens.match(TokenKind::End));
    tokens.rewind(start);
    EXPECT_EQ(tokens.next(TokenKind::Rest), u"width = 12");
    EXPECT_TRUE(tokens.match(TokenKind::End));
    tokens.pushBack();
    EXPECT_FALSE(tokens.next(TokenKind::Rest));
}

TEST(TokenStream, ReturnsTheRestAfterAWildcard) {
    TokenStream tokens(u"*.color='0'");
    EXPECT_TRUE(tokens.matchOperator(u"*"));
    EXPECT_EQ(tokens.nextCharacter(), u'.');
    EXPECT_EQ(tokens.rest(), u".color='0'");
}

TEST(TokenStream, ReturnsThePositionWhereReadingStopped) {
    TokenStream tokens(u"a\r\n  b c\nd");
    EXPECT_TRUE(tokens.match(TokenKind::Word));
    EXPECT_TRUE(tokens.match(TokenKind::Word));
    EXPECT_FALSE(tokens.match(TokenKind::OpenParen));
    EXPECT_EQ(tokens.place().line, 2u);
    EXPECT_EQ(tokens.place().column, 5u);
}

TEST(TokenStream, ReadsAllCharactersWithoutLosingOne) {
    std::u16string text;
    for (char32_t unit = 0; unit < 0x10000; ++unit)
        text += static_cast<char16_t>(unit == u'"' || unit == u'\'' ? u'x' : unit);
    TokenStream tokens(text);
    std::size_t read = 0;
    while (!tokens.match(TokenKind::End)) {
        read += tokens.peekText().size();
        ASSERT_TRUE(tokens.match(tokens.peek()));
    }
    std::size_t spaces = 0;
    for (char16_t unit : text) spaces += isSpace(unit);
    EXPECT_EQ(read + spaces, text.size());
}

TEST(SyntaxEscapes, ReadBackWhatWasWritten) {
    std::u16string text = u"C:\\a \"b\" ~ 'c'\n";
    text.append(1, u'\0').append(u"1");
    std::u16string quoted = u"\"";
    appendEscapedSyntax(quoted, text);
    quoted += u'"';
    EXPECT_EQ(TokenStream(quoted).next(TokenKind::String), text);
}
