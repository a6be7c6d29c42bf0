#include "richtext/text_flow.h"

#include <gtest/gtest.h>

#include <fstream>
#include <sstream>

#include "platform/draw/text_layout.h"
#include "platform/text/text.h"
#include "richtext/rtf_reader.h"
#include "tests/support/source_folder.h"

using namespace rowvane;

namespace {

// Sets a text with 10 pixels per em. Characters are 5 pixels wide, and lines are 10 pixels high.
TextFlow flow(std::u16string_view rtf, FlowSpace space, const FieldValues& values = {}) {
    space.fonts = FontSource::MeasuringOnly;
    space.pixelsPerInch = 72;
    return setText(readRtf(u"{\\rtf1\\fs20 " + std::u16string(rtf) + u"}").body, space, values);
}

// Returns "text@x,y" for each text.
std::string places(const TextFlow& flow) {
    std::string out;
    for (const TextFlow::Text& text : flow.texts)
        out += toUtf8(text.text) + '@' + std::to_string(text.place.left) + ',' +
               std::to_string(text.place.top) + ' ';
    return out;
}

}  // namespace

TEST(TextFlow, SetsParagraphsIntoLines) {
    const struct {
        std::u16string_view rtf;
        int width;
        const char* places;
    } cases[] = {
        {u"aa bb cc", 30, "aa bb @0,0 cc@0,10 "},
        {u"aa b{\\b b}cc", 30,
         "aa @0,0 b@0,10 b@5,10 cc@10,10 "},  // a word isn't broken where its style changes
        {u"aaaaaaaa b", 30, "aaaaaa@0,0 aa b@0,10 "},
        {u"aaaaaaaaaaaaaaaa b", 30, "aaaaaa@0,0 aaaaaa@0,10 aaaa b@0,20 "},
        {u"well-known", 35, "well-@0,0 known@0,10 "},
        {u"{\\b aa}-bb", 20, "aa@0,0 -@10,0 bb@0,10 "},
        {u"aaaa -50", 30, "aaaa @0,0 -50@0,10 "},  // a minus sign stays with its number
        // No line ends with an opening bracket or a leading vowel, or begins with a stop or an accent.
        {u"東京「重要」", 15, "東京@0,0 「重@0,10 要」@0,20 "},
        {u"東京都{\\b 、}大阪", 15, "東京@0,0 都@0,10 、@5,10 大@10,10 阪@0,20 "},
        {u"かく\u3099", 10, "か@0,0 く\u3099@0,10 "},
        {u"กกเก", 15, "กก@0,0 เก@0,10 "},
        {u"\\qr aa bb cc", 30, "aa bb @5,0 cc@20,10 "},
        {u"\\qc aa", 30, "aa@10,0 "},
        {u"\\qj a b cc", 28, "a @0,0 b @23,0 cc@0,10 "},
        {u"\\li200\\fi-100 aa bb", 28, "aa @5,0 bb@10,10 "},
        {u"a\\tab b", 100, "a@0,0 b@36,0 "},
        {u"\\tqr\\tx1000 a\\tab bb", 100, "a@0,0 bb@40,0 "},
        {u"\\tqdec\\tx1000 \\tab 12.5", 100, "12.5@40,0 "},
        {u"\\tldot\\tqr\\tx1000 a\\tab bb", 100, "a.......bb@0,0 "},
        // Text and dots end at the margin if their tab stop is beyond it.
        {u"\\tqr\\tx1000 a\\tab b b", 49, "a@0,0 b b@34,0 "},
        {u"\\tqdec\\tx2000 a\\tab 1.5", 50, "a@0,0 1.5@35,0 "},
        {u"\\tqc\\tx900 a\\tab bbbb", 50, "a@0,0 bbbb@30,0 "},
        {u"\\tldot\\tx2000 a\\tab b", 50, "a.........@0,0 b@0,10 "},
        {u"\\tqr\\tx2000\\tx3000 a\\tab b\\tab c", 50, "a@0,0 b@45,0 c@45,10 "},
        // Page numbers can be in the right indent.
        {u"\\ri400\\tldot\\tqr\\tx1000 aaa aaa\\tab 9", 50, "aaa @0,0 aaa......9@0,10 "},
        // The margins of the page aren't printed.
        {u"\\ri-400 aaa bbb ccc", 50, "aaa bbb @0,0 ccc@0,10 "},
        {u"\\li-400 aaa", 50, "aaa@0,0 "},
        // A cell of a table within a table is separated from the next one.
        {u"aaaaaaa\\nestcell b", 100, "aaaaaaa  @0,0 b@72,0 "},
        {u"a\\line b\\par\\sb100 c", 100, "a@0,0 b@0,10 c@0,25 "},
        {u"\\sl480\\slmult1 a\\par b", 100, "a@0,10 b@0,30 "},
        {u"\\trowd\\trleft0\\cellx600\\cellx1200\\intbl aa bb cc\\cell d\\cell\\row\\pard e", 100,
         "aa bb @0,0 cc@0,10 d@30,0 e@0,20 "},
        // The reading order applies to the whole line, even if a word has another style.
        {u"\\rtlpar\\qr \\u1488? {\\b\\u1489?} AB. ", 100,
         " @60,0 .@65,0 AB@70,0  @80,0 ב@85,0  @90,0 א@95,0 "},
        {u"\\u1488? {\\b\\u1489?}, a", 100, "ב@0,0  @5,0 א@10,0 , a@15,0 "},
        {u"\\trowd\\trleft-100\\clpadr100\\cellx500\\intbl a\\cell\\row", 100, "a@5,0 "},
    };
    for (const auto& [rtf, width, expected] : cases)
        EXPECT_EQ(places(flow(rtf, {.width = width})), expected) << toUtf8(rtf);
}

TEST(TextFlow, BreaksPagesBetweenLines) {
    const TextFlow lines = flow(u"a\\par b\\par c\\par\\page d", {.width = 100, .pageHeight = 25});
    EXPECT_EQ(places(lines), "a@0,0 b@0,10 c@0,25 d@0,50 ");
    EXPECT_EQ(lines.height, 75);
    const TextFlow table =
        flow(u"a\\par\\trowd\\cellx600\\intbl b\\line c\\cell\\row", {.width = 100, .pageHeight = 25});
    EXPECT_EQ(places(table), "a@0,0 b@0,25 c@0,35 ");
    EXPECT_EQ(flow(u"", {.width = 100, .pageHeight = 25}).height, 25);
}

TEST(TextFlow, BreaksThePageAfterAParagraph) {
    for (const std::u16string_view rtf : {u"a\\page\\par b\\page\\par", u"a\\page\\par\\pagebb b"}) {
        const TextFlow found = flow(rtf, {.width = 100, .pageHeight = 25});
        EXPECT_EQ(places(found), "a@0,0 b@0,25 ");
        EXPECT_EQ(found.height, 50);
    }
}

TEST(TextFlow, ReservesSpaceForTheHeadersAndFootersOfSections) {
    const std::u16string_view rtf = u"a\\par b\\par c\\par d\\par e\\par f";
    const struct {
        std::vector<FlowSection> sections;
        const char *places, *pages;
    } cases[] = {{{{.header = 20, .footer = 5}}, "a@0,20 b@0,30 c@0,70 d@0,80 e@0,120 f@0,130 ", "0 0 0 "},
                 // A first page
                 {{{.header = 30}, {}}, "a@0,30 b@0,40 c@0,50 d@0,60 e@0,70 f@0,80 ", "0 1 "},
                 {{{}, {.start = 1, .startsPage = true, .header = 10}},
                  "a@0,0 b@0,60 c@0,70 d@0,80 e@0,90 f@0,110 ",
                  "0 1 1 "},
                 // The next section begins in the middle of a page.
                 {{{.header = 20}, {.start = 1}}, "a@0,20 b@0,30 c@0,40 d@0,50 e@0,60 f@0,70 ", "0 1 "},
                 // A header that fills the page
                 {{{.header = 49}}, "a@0,0 b@0,10 c@0,20 d@0,30 e@0,40 f@0,50 ", "0 0 "}};
    for (const auto& [sections, expected, pages] : cases) {
        const TextFlow found =
            setText(readRtf(u"{\\rtf1\\fs20 " + std::u16string(rtf) + u"}").body,
                    {.width = 100, .pageHeight = 50, .pixelsPerInch = 72, .fonts = FontSource::MeasuringOnly},
                    {}, sections);
        EXPECT_EQ(places(found), expected);
        std::string numbers;
        for (const TextFlow::Page& page : found.pages) numbers += std::to_string(page.section) + ' ';
        EXPECT_EQ(numbers, pages);
    }
}

TEST(TextFlow, ShowsTheRightBorderOfATableAsWideAsTheText) {
    const struct {
        std::u16string_view gap, text;
        const char* places;
    } cases[] = {
        // In word processors, the gaps of this table are in the margins. Its lines aren't broken again.
        {u"\\trgaph100", u"a\\cell bbbbbbb", "a@5,0 bbbbbbb@60,0 "},
        {u"\\trgaph100", u"a\\cell\\qr b", "a@5,0 b@89,0 "},
        // This table is too wide.
        {u"", u"a\\cell b", "a@0,0 b@49,0 "},
    };
    for (const auto& [gap, text, expected] : cases) {
        const TextFlow found =
            flow(u"\\trowd" + std::u16string(gap) +
                     u"\\trleft-100\\cellx1000\\clbrdrr\\brdrs\\brdrw20\\cellx2100\\intbl " +
                     std::u16string(text) + u"\\cell\\row",
                 {.width = 100});
        EXPECT_EQ(places(found), expected);
        ASSERT_EQ(found.boxes.size(), 1);
        EXPECT_EQ(found.boxes[0].place, (Rect{99, 0, 100, 10}));
    }
}

TEST(TextFlow, PaintsTheBackgroundsOfParagraphsAndCells) {
    constexpr std::uint32_t white = 0xFFFFFF, blue = 0xA03C00, gray = 0xD9D9D9;
    const struct {
        std::u16string_view rtf;
        std::vector<std::pair<Rect, std::uint32_t>> boxes;
        std::uint32_t text;
    } cases[] = {
        // The spacing has no background.
        {u"\\sa100\\li200\\fi-100\\cbpat2\\cf1 aa bbb",
         {{{5, 0, 30, 10}, blue}, {{5, 10, 30, 20}, blue}},
         white},
        {u"\\s6 a", {{{0, 0, 30, 10}, blue}}, white},  // from the style on which its style is based
        {u"\\cf1 a", {}, white},
        // Word processors show black text on a dark background in white, unless it is marked.
        {u"\\cbpat2 a", {{{0, 0, 30, 10}, blue}}, white},
        {u"\\cbpat2\\highlight3 a", {{{0, 0, 30, 10}, blue}}, 0},
        {u"\\cbpat3 a", {{{0, 0, 30, 10}, gray}}, 0},
        {u"\\trowd\\clcbpat2\\cellx600\\intbl a\\cell\\row", {{{0, 0, 30, 10}, blue}}, white},
        // Older word processors cover the background with a pattern.
        {u"\\trowd\\clcfpat2\\clcbpat1\\clshdng10000\\cellx600\\intbl\\cf1 a\\cell\\row",
         {{{0, 0, 30, 10}, blue}},
         white},
        {u"\\trowd\\clshdng8000\\cellx600\\intbl a\\cell\\row", {{{0, 0, 30, 10}, 0x333333}}, white},
        {u"\\trowd\\clcfpat1\\clcbpat2\\clshdng2000\\cellx600\\intbl a\\cell\\row",
         {{{0, 0, 30, 10}, 0xB36333}},
         0},
        {u"\\trowd\\clcbpat2\\cellx600\\intbl\\cbpat3\\cf1 a\\cell\\row",
         {{{0, 0, 30, 10}, blue}, {{0, 0, 30, 10}, gray}},
         white},
        {u"\\trowd\\clcbpat2\\cellx600\\intbl\\cbpat3 a\\cell\\row",
         {{{0, 0, 30, 10}, blue}, {{0, 0, 30, 10}, gray}},
         0},
        // The border of a cell is above the background of the next paragraph.
        {u"\\trowd\\clbrdrb\\brdrs\\brdrw20\\cellx600\\intbl a\\cell\\row\\pard\\cbpat3 b",
         {{{0, 10, 30, 20}, gray}, {{0, 10, 30, 11}, 0}},
         0},
    };
    for (const auto& [rtf, boxes, text] : cases) {
        const TextFlow found = flow(
            u"{\\colortbl;\\red255\\green255\\blue255;\\red0\\green60\\blue160;\\red217\\green217\\blue217;}"
            u"{\\stylesheet{\\s5\\cbpat2 Bar;}{\\s6\\sbasedon5 Small bar;}}" +
                std::u16string(rtf),
            {.width = 30});
        std::vector<std::pair<Rect, std::uint32_t>> places;
        for (const TextFlow::Box& box : found.boxes) places.emplace_back(box.place, box.color);
        EXPECT_EQ(places, boxes) << toUtf8(rtf);
        EXPECT_EQ(found.texts.at(0).color, text) << toUtf8(rtf);
    }
}

TEST(TextFlow, DrawsLinesInTabs) {
    for (const std::u16string_view rtf : {u"\\tlul\\tx400 a\\tab b", u"\\tx400 a{\\ul\\tab}b"}) {
        const TextFlow found = flow(rtf, {.width = 100});
        ASSERT_EQ(found.lines.size(), 1);
        EXPECT_EQ(found.lines[0].place, (Rect{5, 9, 20, 10}));
    }
}

TEST(TextFlow, ShowsValuesInFields) {
    const std::u16string_view rtf =
        u"x {\\field{\\*\\fldinst MERGEFIELD a}{\\fldrslt 1}}\\par{\\field{\\*\\fldinst MERGEFIELD b}}\\par "
        u"yyyyy {\\field{\\*\\fldinst MERGEFIELD b}}zzz";
    const TextFlow found = flow(rtf, {.width = 40}, [](const FieldPiece& field) {
        if (field.name == u"a") return FieldValue{u"one two", 255u};
        return FieldValue{.removesLine = true};
    });
    EXPECT_EQ(places(found), "x @0,0 one @10,0 two@0,10 yyyyy @0,20 zzz@0,30 ");
    EXPECT_EQ(found.texts[1].color, 255u);
    ASSERT_EQ(found.fields.size(), 2);  // the second line of the field can be clicked, too
    EXPECT_EQ(found.fields[0].place, (Rect{10, 0, 30, 10}));
    EXPECT_EQ(found.fields[1].place, (Rect{0, 10, 15, 20}));
}

TEST(TextFlow, PageNumbersDoNotMoveWordsToOtherLines) {
    const struct {
        std::u16string_view look;
        int width;
        const char* places;
    } cases[] = {
        // Blanks become narrower to make room for the page number.
        {u"\\ql", 26, "a @0,0 12@8,0  @18,0 b @21,0 c@0,10 "},
        {u"\\qr", 34, "a @4,0 12@14,0  b @24,0 c@29,10 "},
        {u"\\qc", 34, "a @2,0 12@12,0  b @22,0 c@14,10 "},
        {u"\\tqr\\tx1000\\tab", 54, "a @10,0 12@20,0  b c@30,0 "},
    };
    for (const auto& [look, width, expected] : cases) {
        const std::u16string rtf = std::u16string(look) + u" a {\\field{\\*\\fldinst PAGE}} b c";
        const TextFlow found = flow(rtf, {.width = width}, [](const FieldPiece&) {
            return FieldValue{.text = u"1", .shown = u"12"};
        });
        EXPECT_EQ(places(found), expected) << toUtf8(look);
    }
}

// Words in another font than the rest of the line can have blanks of another width.
TEST(TextFlow, ReservesTheExactWidthOfTheText) {
    const std::u16string_view rtf = u"{\\rtf1{\\fonttbl{\\f0 Liberation Sans;}}\\f0 一 二 三 四 五 六 a}";
    const TextFlow found = setText(readRtf(rtf).body, {.pixelsPerInch = 600}, {});
    ASSERT_EQ(found.texts.size(), 1);
    const TextFlow::Text& text = found.texts[0];
    EXPECT_EQ(text.place.width(),
              measureText({.font = text.font.get()}, text.text, 0, DT_SINGLELINE | DT_NOPREFIX).width);
}

TEST(TextFlow, ReservesSpaceForUprightPhotos) {
    using namespace std::string_literals;
    std::ostringstream photo;
    photo << std::ifstream(sourceFolder() + "/tests/platform/draw/pictures/photo.jpg", std::ios::binary)
                 .rdbuf();
    // The photo has 32 x 16 pixels. The camera was held upright.
    const std::string exif = "\xFF\xE1\0\x22"s + "Exif\0\0MM\0\x2A\0\0\0\x08\0\x01"s +
                             "\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0"s;
    const std::string content = photo.str().insert(2, exif);
    std::u16string rtf = u"{\\pict\\jpegblip ";
    for (const unsigned char byte : content)
        for (const int digit : {byte >> 4, byte & 15}) rtf += u"0123456789abcdef"[digit];
    const TextFlow upright = flow(rtf + u"}", {.width = 100});
    ASSERT_EQ(upright.pictures.size(), 1);
    EXPECT_EQ(upright.pictures[0].place, (Rect{0, 0, 12, 24}));  // 72 instead of 96 pixels per inch
}
