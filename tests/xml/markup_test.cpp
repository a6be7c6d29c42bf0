/*
 * Exercises the XML reader and writer in both forms of input. parseXml takes UTF-16 text and
 * returns a tree or an error with a message, while readXml pulls bytes from a source, detects
 * their encoding and reports content as UTF-8 through events. The writer is checked by parsing its
 * output again, so that test depends on the parser as well.
 */
#include "xml/markup.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <optional>
#include <span>
#include <string>
#include <utility>

#include "platform/text/text.h"

using namespace rowvane;

TEST(Markup, ReadsWellFormedXml) {
    // The ]> in the entity value and the quotation mark and > in the comment must not end the
    // document type early. Outside the root, the comment c and the instruction p make up the two
    // entries of beside.
    auto read = parseXml(
        u"\uFEFF<?xml version='1.0' standalone=\"yes\"?>\r\n<!DOCTYPE a [<!ENTITY x \"]>\"><!-- ' > -->]>"
        u"<!--c--><a b='1 &lt; &#x1F600;'>x\r\ny<![CDATA[<&]]><c/>&amp;</a><?p d?>\n");
    ASSERT_TRUE(read) << toUtf8(read.error().text);
    EXPECT_EQ(read->standalone, u"yes");
    EXPECT_EQ(read->documentType, u"a");
    EXPECT_EQ(read->beside.size(), 2u);
    EXPECT_EQ(*read->root.attribute(u"b"), u"1 < \U0001F600");
    EXPECT_EQ(read->root.content(), u"x\ny<&&");
}

TEST(Markup, RefusesMalformedXml) {
    for (const char16_t* text :
         {u"", u"text", u"<a>", u"<a></b>", u"<a/><b/>", u"<a b=1/>", u"<a b='1' b='2'/>", u"<a>&x;</a>",
          u"<!DOCTYPE a [<!ENTITY x SYSTEM \"/etc/passwd\">]><a>&x;</a>", u"<a>&#0;</a>", u"<a>]]></a>",
          u"<a><!-- -- --></a>", u"<1/>", u"<a b='<'/>", u"<a", u"<a>&#99999999999;</a>", u"<!DOCTYPE a ["})
        EXPECT_FALSE(parseXml(text)) << toUtf8(text);
    std::u16string deep;
    for (int i = 0; i < 100000; ++i) deep += u"<a>";
    EXPECT_FALSE(parseXml(deep));
    // The parser would compare each attribute with all others, which takes too long.
    std::u16string many;
    // The > in each value is legal and must not end the tag. The same text inside a comment or
    // CDATA section has to pass below, since it holds no attributes there.
    for (int i = 0; i < 80000; ++i) many += u" a" + fromUtf8(std::to_string(i)) + u"='>'";
    EXPECT_EQ(toUtf8(parseXml(u"<a" + many + u"/>").error().text), "An element has too many attributes.");
    EXPECT_TRUE(parseXml(u"<a><!--" + many + u"--><![CDATA[<b" + many + u"]]></a>"));
    EXPECT_EQ(toUtf8(parseXml(u"<a>\n</b>").error().text), "Line 2: An end tag doesn't fit its element.");
}

TEST(Markup, WritesXmlThatItCanReadBack) {
    XmlWriter out(false);
    out.open(u"a");
    // A parser turns a raw tab or line break in an attribute into a space, and a raw \r\n in text
    // into \n, so these survive only as character references. U+0001 isn't allowed in XML and
    // comes back as U+FFFD. The ]]> would end a single CDATA section.
    out.attribute(u"b", u"\"<\t\n&");
    out.text(u"a\r\n<>&\x01");
    out.cdata(u"x]]>y");
    out.close();
    const auto read = parseXml(out.take());
    ASSERT_TRUE(read);
    EXPECT_EQ(*read->root.attribute(u"b"), u"\"<\t\n&");
    EXPECT_EQ(read->root.content(), u"a\r\n<>&\uFFFDx]]>y");
}

TEST(Markup, ReadsFilesInTheirEncoding) {
    using namespace std::string_view_literals;
    // The sv suffix keeps the zero bytes, at which a plain literal would seem to end. FF FE begins
    // the marks of both UTF-16 and UTF-32, so the two bytes after it decide. Files without a mark
    // are recognized by the zeros around their first character.
    const std::pair<std::string_view, std::u16string_view> files[] = {
        {"<a>\xC3\xA4</a>"sv, u"ä"},
        {"<?xml version='1.0' encoding='ISO-8859-1'?><a>\xE4</a>"sv, u"ä"},
        {"<?xml version='1.0' encoding='ISO-8859-2'?><a>\xB1</a>"sv, u"ą"},
        {"<?xml version='1.0' encoding='windows-1252'?><a>\x80</a>"sv, u"€"},
        {"<?xml version='1.0' encoding='GB2312'?><a>\xD6\xD0</a>"sv, u"中"},
        {"\xFF\xFE<\0a\0>\0\xE4\0<\0/\0a\0>\0"sv, u"ä"},
        {"<\0?\0x\0m\0l\0 \0v\0e\0r\0s\0i\0o\0n\0=\0'\0001\0.\0000\0'\0?\0>\0<\0a\0>\0x\0<\0/\0a\0>\0"sv,
         u"x"},
        {"\xFF\xFE\0\0<\0\0\0a\0\0\0>\0\0\0\0\xF6\1\0<\0\0\0/\0\0\0a\0\0\0>\0\0\0"sv, u"\U0001F600"},
        {"\0\0\0<\0\0\0a\0\0\0>\0\0\0x\0\0\0<\0\0\0/\0\0\0a\0\0\0>"sv, u"x"},
    };
    struct Content : XmlEvents {
        std::string all;
        void open(std::string_view, const Attributes&) override {}
        void close() override {}
        void text(std::string_view text, bool) override { all += text; }
    };
    const auto read = [](std::string_view bytes) {
        Content content;
        // Hands out at most 7 bytes a call, which splits two-byte and four-byte characters between
        // reads. A length of 0 marks the end.
        const XmlSource source = [&](std::span<char> buffer) {
            const std::size_t length = bytes.copy(buffer.data(), std::min<std::size_t>(buffer.size(), 7));
            bytes.remove_prefix(length);
            return length;
        };
        const Status status = readXml(source, content);
        // An empty optional tells a refused file from one without text, such as <a/>.
        return status ? std::optional(content.all) : std::nullopt;
    };
    for (const auto& [bytes, text] : files) EXPECT_EQ(read(bytes), toUtf8(text)) << bytes;
    for (std::string_view bytes : {"<?xml version='1.0' encoding='BIG5'?><a>\xFF</a>", "<a>\xE4</a>",
                                   "<?xml version='1.0' encoding='klingon'?><a/>"})
        EXPECT_FALSE(read(bytes)) << bytes;
}
