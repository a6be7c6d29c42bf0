#include "platform/text/pattern.h"

#include <gtest/gtest.h>

#include <string>

#include "platform/text/text.h"

using namespace rowvane;

TEST(Pattern, MatchesAnywhereUnlessAnchored) {
    struct Case {
        const char16_t* pattern;
        const char16_t* text;
        bool matches;
    } cases[] = {
        {u"", u"", true},
        {u"bc", u"abcd", true},
        {u"BC", u"abcd", false},
        {u"^bc", u"abcd", false},
        {u"cd$", u"abcd", true},
        {u"bc$", u"abcd", false},
        {u"^$", u"a", false},
        {u"^a.c$", u"abc", true},
        {u"^.$", u"\U0001F600", true},
        {u".+\\.rvo$", u"sales.rvo", true},
        {u".+\\.rvo$", u".rvo", false},
        {u".+\\.rvo$", u"salesxrvo", false},
        {u"^0[xX][0-9a-fA-F]+$", u"0x1aF", true},
        {u"^0[xX][0-9a-fA-F]+$", u"0x", false},
        {u"^[^0-9]*$", u"ab", true},
        {u"^[^0-9]*$", u"a1", false},
        {u"^[]a-]+$", u"a]-", true},
        {u"^ab?c$", u"ac", true},
        {u"^ab?c$", u"abbc", false},
        {u"^a*a$", u"aaa", true},
        {u"*x", u"a*x", true},
        {u"a^b$c", u"a^b$c", true},
        {u"^[\\]\\\\]$", u"\\", true},
    };
    for (const Case& test : cases) {
        auto pattern = Pattern::compile(test.pattern);
        ASSERT_TRUE(pattern) << toUtf8(test.pattern);
        EXPECT_EQ(pattern->matches(test.text), test.matches)
            << toUtf8(test.pattern) << " on " << toUtf8(test.text);
    }
}

TEST(Pattern, RefusesMalformedPatterns) {
    for (const char16_t* pattern : {u"[", u"[]", u"[^]", u"a[b", u"[z-a]", u"a\\", u"[a\\"}) {
        EXPECT_FALSE(Pattern::compile(pattern)) << toUtf8(pattern);
    }
}

TEST(Pattern, StaysQuickWithManyRepetitions) {
    std::u16string pattern;
    for (int i = 0; i < 300; ++i) pattern += u"a*";
    pattern += u"b$";
    auto compiled = Pattern::compile(pattern);
    ASSERT_TRUE(compiled);
    std::u16string text(2000, u'a');
    EXPECT_FALSE(compiled->matches(text));
    text += u'b';
    EXPECT_TRUE(compiled->matches(text));
}
