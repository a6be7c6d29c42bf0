#include "platform/text/code_page.h"

#include <gtest/gtest.h>

#include "platform/settings.h"

using namespace rowvane;

TEST(CodePage, ConvertsStrictlyOrWithSubstitutes) {
    const CodePage& western = CodePage::of(1252);
    EXPECT_EQ(western.encode(u"\u20AC5 \u00E9"), "\x80"
                                                 "5 \xE9");
    EXPECT_EQ(western.encode(u"\u4E00"), std::nullopt);
    EXPECT_EQ(western.encode(u"\xD800"), std::nullopt);
    EXPECT_EQ(western.shrWideToMultiByte(u"a\u4E00\U0001F600\xD800z"), "a???z");
    EXPECT_EQ(CodePage::of(99999).shrWideToMultiByte(u"a\u00E9"), "a?");
}

TEST(CodePage, KeepsEveryByteOfSingleByteText) {
    std::string bytes;
    for (int byte = 0; byte < 256; ++byte) bytes += static_cast<char>(byte);
    for (int number : {1250, 1251, 1252, 1254, 1256, 10000}) {
        auto text = CodePage::of(number).decode(bytes);
        ASSERT_TRUE(text) << number;
        EXPECT_EQ(CodePage::of(number).encode(*text), bytes) << number;
    }
}

TEST(CodePage, ReadsCharactersOfTwoBytes) {
    const CodePage& japanese = CodePage::of(932);
    std::u16string text = u"a\u65E5\u672C\uFF76z";
    auto bytes = japanese.encode(text);
    EXPECT_EQ(bytes, "a\x93\xFA\x96{\xB6z");
    EXPECT_EQ(japanese.decode(*bytes), text);
    EXPECT_EQ(japanese.decode("a\x93"), std::nullopt);
    EXPECT_EQ(japanese.decodeLossy("a\x93"), u"a\uFFFD");
}

TEST(CodePage, IsChosenInTheSettings) {
    EXPECT_EQ(CodePage::current().encode(u"\u0141\u00F3d\u017A"), std::nullopt);
    settings().set(u"intl", u"codePage", u"1250");
    EXPECT_EQ(CodePage::current().encode(u"\u0141\u00F3d\u017A"), "\xA3\xF3\x64\x9F");
    settings().reset();
}

TEST(DecodeText, RecognizesTheEncoding) {
    using namespace std::literals;
    EXPECT_EQ(decodeText("\xFF\xFE\xE9\0z\0"sv), u"\u00E9z");
    EXPECT_EQ(decodeText("\xFE\xFF\0\xE9\0z"sv), u"\u00E9z");
    EXPECT_EQ(decodeText("\xEF\xBB\xBF\xC3\xA9"sv), u"\u00E9");
    EXPECT_EQ(decodeText("z\0,\0\x16\x04"sv), u"z,\u0416");
    EXPECT_EQ(decodeText("\0z\0,\x04\x16"sv), u"z,\u0416");
    EXPECT_EQ(decodeText("z\0,z\0,"sv), u"z\0,z\0,"sv);
    EXPECT_EQ(decodeText("\0\xC3\xA9"sv), u"\0\u00E9"sv);
    EXPECT_EQ(decodeText("\0\xE9z"sv), u"\0\u00E9z"sv);
    EXPECT_EQ(decodeText(""sv), u"");
}

TEST(DecodeText, RecognizesUtf8IfAFewValuesEndWithAnIncompleteLetter) {
    EXPECT_EQ(decodeText("Иван Петров,Köln\nZoë,Łódź\nNguy\xE1\xBB,Wien"),
              u"Иван Петров,Köln\nZoë,Łódź\nNguy\uFFFD\uFFFD,Wien");
    // In code page 1250, "ÓŁ" and "ŮŽ" look like letters of UTF-8, and "É" like the beginning of one.
    settings().set(u"intl", u"codePage", u"1250");
    std::u16string companies, goods = u"MALÉ,";
    for (int i = 0; i < 99; ++i) companies += u"SPÓŁKA\n";
    for (int i = 0; i < 9; ++i) goods += u"RŮŽE\n";
    const std::u16string trades = u"SPÓŁKA,TRANSPORT CIĘŻAROWY\nSPÓŁKA,CZĘŚCI\nSPÓŁKA,POZNAŃ\n";
    for (const std::u16string& text : {companies + u"ŁÓDŹ", companies + u"POZNAŃ", trades, goods})
        EXPECT_EQ(decodeText(*CodePage::current().encode(text)), text);
    settings().reset();
}
