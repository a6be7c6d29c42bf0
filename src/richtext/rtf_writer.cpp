#include "richtext/rtf_writer.h"

#include <algorithm>
#include <span>

#include "platform/text/text.h"
#include "richtext/rtf_text.h"

namespace rowvane {

namespace {

template <typename T>
std::size_t placeIn(std::vector<T>& list, const T& value) {
    const auto found = std::ranges::find(list, value);
    if (found != list.end()) return static_cast<std::size_t>(found - list.begin());
    list.push_back(value);
    return list.size() - 1;
}

class RtfWriter {
 public:
    std::string write(const RichDocument& document) {
        const auto& sections = document.sections;
        for (std::size_t i = 0; i < sections.size(); ++i) {
            const PageSection* section = &sections[i];
            if (i > 0) word("\\sect\\sectd");
            if (i > 0 && !section->startsPage) word("\\sbknone");
            if (document.isSinglePage(i)) {
                word("\\titlepg");
                part("\\headerf", section->header, firstHeader_);
                part("\\footerf", section->footer, firstFooter_);
                section = &sections[++i];
            }
            part("\\header", section->header, header_);
            part("\\footer", section->footer, footer_);
            const std::size_t end = i + 1 < sections.size() ? sections[i + 1].start : document.body.size();
            blocks(std::span(document.body).subspan(section->start, end - section->start));
        }
        std::string rtf = "{\\rtf1\\ansi\\ansicpg1252\\deff0{\\fonttbl";
        for (std::size_t i = 0; i < faces_.size(); ++i) {
            rtf += "{\\f" + std::to_string(i) + "\\fnil ";
            appendRtfText(rtf, faces_[i]);
            rtf += ";}";
        }
        rtf += "}{\\colortbl;";
        for (std::uint32_t color : colors_)
            rtf += "\\red" + std::to_string(color & 255) + "\\green" + std::to_string(color >> 8 & 255) +
                   "\\blue" + std::to_string(color >> 16 & 255) + ';';
        return rtf + "}\r\n" + out_ + '}';
    }

 private:
    void word(const char* name) { out_ += name; }
    void word(const char* name, std::int64_t number) { out_ += name + std::to_string(number); }
    void unless(int usual, const char* name, int number) {
        if (number != usual) word(name, number);
    }
    // The first entry of the color table means "automatic".
    std::size_t color(std::uint32_t value) { return placeIn(colors_, value) + 1; }

    // Writes a header or footer, unless it is the same as in the previous section.
    using PageText = std::shared_ptr<const RichText>;
    void part(const char* name, const PageText& text, PageText& previous) {
        const bool isSame = previous ? previous == text || *previous == *text : text->empty();
        if (isSame) return;
        previous = text;
        out_ += '{';
        out_ += name;
        out_ += "\r\n";
        blocks(*text);
        out_ += "}\r\n";
    }

    void blocks(std::span<const std::variant<Paragraph, TableRow>> text) {
        for (const auto& block : text) {
            if (auto* row = std::get_if<TableRow>(&block)) {
                tableRow(*row);
                continue;
            }
            const auto& paragraph = std::get<Paragraph>(block);
            word("\\pard");
            contents(paragraph);
            word("\\par\r\n");
        }
    }

    void contents(const Paragraph& paragraph) {
        const ParagraphLook& look = paragraph.look;
        constexpr const char* alignments[] = {"", "\\qr", "\\qc", "\\qj"};
        word(alignments[static_cast<std::size_t>(look.alignment)]);
        if (look.isRightToLeft) word("\\rtlpar");
        unless(0, "\\li", look.left);
        unless(0, "\\ri", look.right);
        unless(0, "\\fi", look.first);
        unless(0, "\\sb", look.above);
        unless(0, "\\sa", look.below);
        unless(0, "\\sl", look.lineHeight);
        if (look.isFactor) word("\\slmult1");
        if (look.startsPage) word("\\pagebb");
        if (look.background) word("\\cbpat", static_cast<std::int64_t>(color(*look.background)));
        constexpr const char* tabKinds[] = {"", "\\tqr", "\\tqc", "\\tqdec"};
        constexpr const char* leaders[] = {"", "\\tldot", "\\tlmdot", "\\tlhyph", "\\tleq", "\\tlul"};
        for (const TabStop& tab : look.tabs) {
            word(tabKinds[static_cast<std::size_t>(tab.kind)]);
            word(leaders[static_cast<std::size_t>(tab.leader)]);
            word("\\tx", tab.position);
        }
        for (const RichPiece& piece : paragraph.pieces) {
            out_ += '{';
            std::visit([&](const auto& content) { write(piece.look, content); }, piece.content);
            out_ += '}';
        }
        textLook(paragraph.endLook);
    }

    void textLook(const TextLook& look) {
        word("\\plain\\f", static_cast<std::int64_t>(placeIn(faces_, look.face)));
        word("\\fs", look.halfPoints);
        if (look.isBold) word("\\b");
        if (look.isItalic) word("\\i");
        if (look.isUnderlined) word("\\ul");
        if (look.isStruckOut) word("\\strike");
        if (look.raised) word(look.raised > 0 ? "\\super" : "\\sub");
        if (look.color) word("\\cf", static_cast<std::int64_t>(color(look.color)));
        // Some readers only support one of the two.
        if (look.background) {
            word("\\chcbpat", static_cast<std::int64_t>(color(*look.background)));
            word("\\highlight", static_cast<std::int64_t>(color(*look.background)));
        }
        out_ += ' ';
    }

    void text(std::u16string_view text) {
        while (!text.empty()) {
            const std::size_t end = std::min(text.find(u'\f'), text.size());
            appendRtfText(out_, text.substr(0, end));
            if (end < text.size()) word("\\page ");
            text.remove_prefix(std::min(end + 1, text.size()));
        }
    }

    void write(const TextLook& look, const TextPiece& piece) {
        textLook(look);
        text(piece.text);
    }
    void write(const TextLook& look, const FieldPiece& field) {
        textLook(look);
        word("\\field{\\*\\fldinst ");
        if (field.kind == FieldPiece::Kind::Merge) {
            const bool isWord = std::ranges::none_of(
                field.name, [](char16_t unit) { return isSpace(unit) || unit == u'\\'; });
            word("MERGEFIELD ");
            appendRtfText(out_, isWord ? field.name : u'"' + field.name + u'"');
        } else {
            word(field.kind == FieldPiece::Kind::Page ? "PAGE" : "NUMPAGES");
        }
        word("}{\\fldrslt ");
        textLook(look);
        text(field.result);
        out_ += '}';
    }
    void write(const TextLook&, const PicturePiece& picture) {
        const bool isJpeg = picture.content->starts_with("\xFF\xD8");
        word(isJpeg ? "\\pict\\jpegblip" : "\\pict\\pngblip");
        unless(0, "\\picwgoal", picture.width);
        unless(0, "\\pichgoal", picture.height);
        out_ += "\r\n";
        constexpr std::string_view digits = "0123456789abcdef";
        for (char byte : *picture.content) {
            out_ += digits[static_cast<unsigned char>(byte) >> 4];
            out_ += digits[byte & 15];
        }
    }

    void border(const char* place, const CellBorder& border) {
        if (border.width == 0) return;
        word(place);
        word("\\brdrs\\brdrw", border.width);
        if (border.color) word("\\brdrcf", static_cast<std::int64_t>(color(border.color)));
    }

    void tableRow(const TableRow& row) {
        word("\\trowd\\trleft", row.left);
        unless(0, "\\trgaph", row.gap);
        unless(0, "\\trrh", row.height);
        for (const TableCell& cell : row.cells) {
            constexpr const char* places[] = {"", "\\clvertalc", "\\clvertalb"};
            word(places[static_cast<std::size_t>(cell.place)]);
            border("\\clbrdrl", cell.left);
            border("\\clbrdrt", cell.top);
            border("\\clbrdrr", cell.right);
            border("\\clbrdrb", cell.bottom);
            if (cell.background) word("\\clcbpat", static_cast<std::int64_t>(color(*cell.background)));
            word("\\cellx", cell.rightEdge);
        }
        for (const TableCell& cell : row.cells) {
            for (const Paragraph& paragraph : cell.paragraphs) {
                word("\\pard\\intbl");
                contents(paragraph);
                if (&paragraph != &cell.paragraphs.back()) word("\\par\r\n");
            }
            word("\\cell\r\n");
        }
        word("\\row\r\n");
    }

    std::string out_;
    PageText header_, footer_, firstHeader_, firstFooter_;  // of the previous section; null: none
    std::vector<std::u16string> faces_;
    std::vector<std::uint32_t> colors_;
};

}  // namespace

std::string writeRtf(const RichDocument& document) {
    return RtfWriter().write(document);
}

}  // namespace rowvane
