/*
 * Examines the text operators of PDF pages and the character mappings of PDF fonts. A small reader
 * splits the content of a page into tokens, collects the kinds of the operands and compares them
 * with a table whenever an operator follows; a missing blank thus shows up as an unknown operator
 * or wrong operands. The font test instead needs a complete, closed file, whose compressed streams
 * it unpacks and searches.
 */
#include "platform/print/pdf_content.h"

#include <zlib.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <sstream>

#include "platform/draw/text_layout.h"
#include "platform/print/pdf_canvas.h"
#include "platform/print/pdf_document.h"
#include "platform/print/pdf_pictures.h"

namespace rowvane {
namespace {

// The operands of each operator that pages contain: n is a number, N a name, a an array, d a dictionary.
const std::map<std::string, std::string, std::less<>> operands = {
    {"q", ""},      {"Q", ""},     {"cm", "nnnnnn"}, {"j", "n"},       {"rg", "nnn"},
    {"RG", "nnn"},  {"g", "n"},    {"G", "n"},       {"w", "n"},       {"d", "an"},
    {"re", "nnnn"}, {"f", ""},     {"BT", ""},       {"ET", ""},       {"Tf", "Nn"},
    {"Tz", "n"},    {"Tr", "n"},   {"Td", "nn"},     {"Tm", "nnnnnn"}, {"Ts", "n"},
    {"TJ", "a"},    {"BDC", "Nd"}, {"EMC", ""},      {"W", ""},        {"n", ""},
};

// Reads the operators of a page as a viewer does.
class Operators {
 public:
    explicit Operators(std::string_view text) : rest_(text) {}

    // Returns the first mistake, or an empty string.
    std::string findMistake() {
        // Holds one letter for each operand since the last operator. "/F1 12 Tf" gives "Nn", which
        // matches Tf; in "/F1 12Tf", the token "12Tf" isn't a known operator.
        std::string given;
        for (skipBlanks(); !rest_.empty(); skipBlanks()) {
            const std::string_view from = rest_;
            const char kind = skipToken();
            const std::string_view token = from.substr(0, from.size() - rest_.size());
            if (kind != 'o') {
                given += kind;
                continue;
            }
            const auto known = operands.find(token);
            if (known == operands.end() || known->second != given)
                return "'" + std::string(token) + "' after operands '" + given + "'";
            given.clear();
        }
        return given.empty() ? "" : "operands '" + given + "' without an operator";
    }

 private:
    // If only blanks are left, the search returns npos, and std::min limits this to the length
    // that remove_prefix permits.
    void skipBlanks() { rest_.remove_prefix(std::min(rest_.find_first_not_of(" \n"), rest_.size())); }

    char skipToken() {
        if (rest_.starts_with("<<")) return skipDictionary(), 'd';
        if (rest_.starts_with('[')) return skipArray(), 'a';
        const bool isName = rest_.starts_with('/');
        const std::string_view from = rest_;
        // The search starts at 1 so that the slash of a name doesn't end its own token. This also
        // removes at least one character each time, so the loop in findMistake always advances.
        rest_.remove_prefix(std::min(rest_.find_first_of(" \n/[<(", 1), rest_.size()));
        const std::string_view token = from.substr(0, from.size() - rest_.size());
        if (isName) return 'N';
        return token.find_first_not_of("-.0123456789") == token.npos ? 'n' : 'o';
    }
    void skipDictionary() {
        // In "<</ActualText<0041>>>", the first ">>" consists of the end of the string and half of
        // the end of the dictionary. The loop then takes the third ">".
        std::size_t end = rest_.find(">>") + 2;
        while (end < rest_.size() && rest_[end] == '>') ++end;  // after a string in hexadecimal digits
        rest_.remove_prefix(std::min(end, rest_.size()));
    }
    void skipArray() {
        bool isInString = false;
        for (; !rest_.empty(); rest_.remove_prefix(1)) {
            const char c = rest_.front();
            // This removes the backslash and the loop removes the character after it, so escaped
            // parentheses don't change isInString.
            if (c == '\\') rest_.remove_prefix(1);
            if (c == '(') isInString = true;
            if (c == ')') isInString = false;
            // A bracket inside a string is text: in "[(a]b) 20 (c)]", only the last one ends the
            // array.
            if (c == ']' && !isInString) return rest_.remove_prefix(1);
        }
    }

    std::string_view rest_;
};

TEST(PdfContent, SeparatesOperatorsFromOperandsInEveryScript) {
    constexpr std::u16string_view texts[] = {
        u"Invoice 1,234.00",
        u"أهلًا وسهلًا",
        u"كِتَابٌ",
        u"फ़्रांस",
        u"क्षेत्र",
        u"שָׁלוֹם ABC",
        u"ที่นี่ น้ำ",
        u"中文、日本語",
        u"e\u0301 x\u0301\u0323",
    };
    const std::string path = testing::TempDir() + "operators.pdf";
    const auto file = PdfFile::create(path);
    ASSERT_TRUE(file);
    // The pages of all texts share these fonts, so later pages start with fonts that earlier ones
    // have already used.
    PdfFonts fonts(**file);
    PdfPictures pictures(**file);
    constexpr PageFormat format{.resolution = 600, .width = 5000, .height = 7000};
    for (const std::u16string_view text : texts) {
        // These are regular, bold, italic, and bold italic turned by 30 degrees.
        for (const auto& [weight, italic, escapement] :
             {std::tuple{400, false, 0}, {700, false, 0}, {400, true, 0}, {700, true, 300}}) {
            const auto font = shrFontCreate({.height = -90,
                                             .escapement = escapement,
                                             .weight = weight,
                                             .italic = italic,
                                             .face = u"Liberation Sans"});
            // Each combination gets its own page, so the operators in a failure message belong to
            // one text and style.
            PdfCanvas page(format, fonts, pictures);
            // Both reading directions go to the same page, so the transition from one text to the
            // next is checked as well.
            for (const unsigned order : {0u, unsigned(DT_RTLREADING)}) {
                Rect place{100, 100, 4000, 400};
                shrDrawText(page, {.font = font.get()}, text, place, order);
            }
            const std::string operators = page.finish();
            EXPECT_EQ(Operators(operators).findMistake(), "")
                << toUtf8(text) << " " << weight << " " << italic << " " << escapement << "\n"
                << operators;
        }
    }
}

// Returns the uncompressed text of all streams of a PDF.
std::string unpacked(const std::string& path) {
    std::ostringstream file;
    file << std::ifstream(path, std::ios::binary).rdbuf();
    const std::string bytes = std::move(file).str();
    constexpr std::string_view begin = "stream\n";
    // A stream that unpacks to more than this 1 MiB is left out, because uncompress then returns
    // an error.
    std::string text(1 << 20, '\0'), all;
    // The search also finds the end of "endstream". What follows there isn't compressed data, so
    // uncompress fails and nothing is added.
    for (std::size_t at = 0; (at = bytes.find(begin, at)) != bytes.npos;) {
        at += begin.size();
        // uncompress replaces the capacity by the length of the result, so it has to be set again
        // for each stream.
        uLongf length = text.size();
        // The length of the stream isn't read from its dictionary. The whole rest of the file is
        // passed, as compressed data marks its own end.
        if (uncompress(reinterpret_cast<Bytef*>(text.data()), &length,
                       reinterpret_cast<const Bytef*>(bytes.data() + at), bytes.size() - at) == Z_OK)
            all.append(text, 0, length);
    }
    return all;
}

// Viewers that ignore /ActualText take the text of each glyph from the fonts.
TEST(PdfFonts, ContainTheTextOfALigatureThatOnlyOccursWithAMark) {
    const std::string path = testing::TempDir() + "ligature.pdf";
    PdfDocument document;
    ASSERT_TRUE(document.open(path, u""));
    const auto font = shrFontCreate({.height = -20, .face = u"DejaVu Sans"});
    Rect place{0, 0, 100, 100};
    shrDrawText(document.beginPage({.resolution = 96, .width = 100, .height = 100}), {.font = font.get()},
                u"أهلًا", place, 0);
    ASSERT_TRUE(document.endPage());
    ASSERT_TRUE(document.close());
    // A single glyph stands for two characters, U+0644 and U+0627, written in UTF-16. The mark
    // between them in the text must not become part of the mapping. The ">" in front ends the code
    // of the glyph.
    EXPECT_NE(unpacked(path).find("><06440627>"), std::string::npos);
    std::filesystem::remove(path);
}

}  // namespace
}  // namespace rowvane
