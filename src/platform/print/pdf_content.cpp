#include "platform/print/pdf_content.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <numbers>

#include "platform/draw/typeface.h"

namespace rowvane {

namespace {

void appendByte(std::string& target, unsigned char byte) {
    switch (byte) {
        case '(':
        case ')':
        case '\\':
            target += '\\';
            break;
        case '\r':
            target += "\\r";
            return;  // a bare one would be read as a line feed
        default:
            break;
    }
    target += static_cast<char>(byte);
}

}  // namespace

void appendTextString(std::string& target, std::u16string_view text) {
    constexpr char digits[] = "0123456789ABCDEF";
    target += "<FEFF";
    for (char16_t unit : text)
        for (int shift = 12; shift >= 0; shift -= 4) target += digits[(unit >> shift) & 15];
    target += '>';
}

void PdfContent::clear() {
    operators_.clear();
    inText_ = false;
    forget();
    stretch_ = 1;
    outline_ = 0;
}

void PdfContent::forget() {
    fill_ = stroke_ = noColor;
    font_ = nullptr;
    stretch_ = 0;
    outline_ = -1;
}

void PdfContent::number(int value, char after) {
    char digits[16];
    operators_.append(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
    operators_ += after;
}

std::string& PdfContent::graphics() {
    endText();
    return operators_;
}

void PdfContent::endText() {
    if (!inText_) return;
    operators_ += "ET\n";
    inText_ = false;
}

void PdfContent::save() {
    graphics() += "q\n";
}

void PdfContent::restore() {
    graphics() += "Q\n";
    forget();
}

void PdfContent::setColor(std::uint32_t color, std::uint32_t& current, std::string_view colored,
                          std::string_view gray) {
    if (color == current) return;
    current = color;
    const int red = color & 255;
    const int green = (color >> 8) & 255;
    const int blue = (color >> 16) & 255;
    auto part = [this](int value) { appendNumber(operators_, value / 255.0); };
    part(red);
    if (red == green && green == blue) {
        operators_ += gray;
        return;
    }
    operators_ += ' ';
    part(green);
    operators_ += ' ';
    part(blue);
    operators_ += colored;
}

void PdfContent::fillPattern(std::string_view name) {
    graphics() += "/Pattern cs /";
    operators_ += name;
    operators_ += " scn\n";
    fill_ = noColor;
}

void PdfContent::text(int x, int y, const GlyphRun& run, std::uint32_t color) {
    PdfFonts::SizedFont* font = font_ && &font_->font() == run.font ? font_ : fonts_.use(*run.font);
    if (!font || run.glyphs.empty()) return;
    if (!inText_) {
        operators_ += "BT\n";
        inText_ = true;
        turned_ = false;
        lineX_ = lineY_ = 0;
    }
    fillColor(color);
    if (font != font_) {
        operators_ += "/F";
        number(font->number(), ' ');
        number(run.font->em(), ' ');
        operators_ += "Tf\n";
        font_ = font;
        if (run.font->stretch() != stretch_) {
            stretch_ = run.font->stretch();
            appendNumber(operators_, 100 * stretch_);
            operators_ += " Tz\n";
        }
    }
    const AddedStyle added = run.font->typeface()->added();
    const int outline = added.bold ? std::max(1, run.font->em() / 24) : 0;
    if (outline != outline_) {
        outline_ = outline;
        if (outline) number(outline, ' ');
        operators_ += outline ? "w 2 Tr\n" : "0 Tr\n";
    }
    if (outline) strokeColor(color);
    const int escapement = run.font->description().escapement;
    if (escapement != 0 || added.slanted || turned_) {
        const double angle = escapement * std::numbers::pi / 1800;
        const double slant = added.slanted ? 0.21 : 0;
        for (double part : {std::cos(angle), std::sin(angle), slant * std::cos(angle) - std::sin(angle),
                            slant * std::sin(angle) + std::cos(angle)}) {
            appendNumber(operators_, part);
            operators_ += ' ';
        }
        number(x, ' ');
        number(y, ' ');
        operators_ += "Tm";
        turned_ = escapement != 0 || added.slanted;
    } else {
        number(x - lineX_, ' ');
        number(y - lineY_, ' ');
        operators_ += "Td";
    }
    lineX_ = x;
    lineY_ = y;
    showGlyphs(run);
}

void PdfContent::showGlyphs(const GlyphRun& run) {
    const std::size_t start = operators_.size();
    const double toThousandths = 1000.0 / (run.font->em() * stretch_);
    bool readable = true;
    bool corrected = false;
    int x = 0;
    int rise = 0;
    operators_ += '(';
    for (const Glyph& glyph : run.glyphs) {
        if (glyph.y != rise) {
            rise = glyph.y;
            operators_ += corrected ? ")]TJ " : ")Tj ";
            number(-rise, ' ');
            operators_ += "Ts[(";
            corrected = true;
        }
        if (glyph.x != x) {
            if (!corrected) operators_.insert(start, 1, '[');
            corrected = true;
            operators_ += ')';
            appendNumber(operators_, (x - glyph.x) * toThousandths);
            operators_ += '(';
        }
        x = glyph.x + font_->advance(glyph.index);
        readable = font_->means(glyph, run.text) && readable;
        appendByte(operators_, static_cast<unsigned char>(glyph.index >> 8));
        appendByte(operators_, static_cast<unsigned char>(glyph.index));
    }
    operators_ += corrected ? ")]TJ\n" : ")Tj\n";
    if (rise != 0) operators_ += "0 Ts\n";
    if (readable) return;

    // Here some glyph stands for another text than elsewhere: say what the whole run means.
    std::size_t textStart = run.text.size();
    std::size_t textEnd = 0;
    for (const Glyph& glyph : run.glyphs) {
        if (glyph.textLength == 0) continue;
        textStart = std::min<std::size_t>(textStart, glyph.textStart);
        textEnd = std::max<std::size_t>(textEnd, glyph.textStart + glyph.textLength);
    }
    std::string meaning = "/Span<</ActualText";
    appendTextString(meaning, textStart < textEnd ? run.text.substr(textStart, textEnd - textStart) : u"");
    operators_.insert(start, meaning + ">>BDC ");
    operators_ += "EMC\n";
}

}  // namespace rowvane
