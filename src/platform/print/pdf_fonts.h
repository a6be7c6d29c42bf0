#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/draw/font.h"
#include "platform/print/pdf_file.h"

namespace rowvane {

class Typeface;

// The fonts of one PDF: remembers which glyphs pages use and embeds only those at the end, with the text that
// they stand for, so that the document can be searched and copied.
class PdfFonts {
 private:
    // One font file in the document.
    struct Face {
        const Typeface* typeface;
        int unicodeObject;
        int descriptorObject;
        std::vector<std::u16string> texts;  // by glyph
        std::vector<bool> used;
    };

 public:
    explicit PdfFonts(PdfFile& file) : file_(file) {}

    // A font at one size. Its widths are the whole-pixel advances of that size: a text then needs no
    // corrections between its letters.
    class SizedFont {
     public:
        int number() const { return number_; }
        const RealFont& font() const { return font_; }
        // Where the pen goes after this glyph, in pixels; marks the glyph as used.
        int advance(std::uint32_t glyph) {
            return glyph < advances_.size() && advances_[glyph] >= 0 ? advances_[glyph] : add(glyph);
        }
        // Whether readers will take this text from the glyph. The first text that a glyph shows becomes its
        // own.
        bool means(const Glyph& glyph, std::u16string_view text);

     private:
        friend class PdfFonts;
        SizedFont(const RealFont& font, Face& face, int number, int object)
            : font_(font), face_(face), number_(number), object_(object) {}
        int add(std::uint32_t glyph);

        const RealFont& font_;
        Face& face_;
        int number_;
        int object_;
        std::vector<int> advances_;  // below 0: not used
    };

    // Null for a font without outlines.
    SizedFont* use(const RealFont& font);

    // Writes all fonts and returns the entries of the font dictionary.
    std::string finish();

 private:
    void writeFace(const Face& face);
    void writeUnicodeMap(const Face& face);
    void writeFont(const SizedFont& font);

    PdfFile& file_;
    std::deque<Face> faces_;
    std::deque<SizedFont> fonts_;
    std::unordered_map<const RealFont*, SizedFont*> known_;
};

}  // namespace rowvane
