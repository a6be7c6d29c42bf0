#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/draw/font.h"
#include "platform/print/pdf_file.h"

namespace rowvane {

class Typeface;

// The fonts of a PDF document. Only the glyphs that occur in it are embedded, together with the text that
// they represent, so that the text can be searched and copied. This is the character to which the font
// assigns the glyph. Ligatures and joined forms get the first text that they display.
class PdfFonts {
 private:
    // Glyphs that show a text together.
    struct Group {
        std::vector<std::uint32_t> glyphs;
        std::u16string text;
    };
    // An embedded font file.
    struct Face {
        const Typeface* typeface;
        int unicodeObject;
        int descriptorObject;
        std::vector<std::u16string> texts;  // by glyph; empty if unknown
        std::vector<bool> used;
        // Glyphs that have only been used together with others, such as a ligature with a mark on it.
        std::map<std::uint32_t, Group> groups;
    };

 public:
    explicit PdfFonts(PdfFile& file) : file_(file) {}

    // A glyph that represents a single character, and its code in the page.
    struct Letter {
        char16_t meaning = 0;
        std::uint8_t length = 0;
        std::array<char, 4> bytes = {};
        int advance = 0;
    };

    // A font in one size. Its widths are the advances of this size in whole pixels, so text needs no
    // adjustments between the letters.
    class SizedFont {
     public:
        int number() const { return number_; }
        const RealFont& font() const { return *font_; }
        // Returns the advance of a glyph in pixels, and marks the glyph as used.
        int advance(std::uint32_t glyph) {
            return glyph < advances_.size() && advances_[glyph] >= 0 ? advances_[glyph] : add(glyph);
        }
        // Returns the data of a glyph that represents this character, if remember() has stored it, or null.
        // This makes writing of frequent letters fast.
        const Letter* letter(std::uint32_t glyph, char16_t character) const {
            return glyph < letters_.size() && letters_[glyph].meaning == character ? &letters_[glyph]
                                                                                   : nullptr;
        }
        void remember(std::uint32_t glyph, const Letter& letter) {
            if (glyph >= letters_.size()) letters_.resize(glyph + 1);
            letters_[glyph] = letter;
        }
        // Returns true if PDF viewers extract this text from the glyphs.
        bool means(std::span<const Glyph> glyphs, std::u16string_view text);

     private:
        friend class PdfFonts;
        SizedFont(const RealFont& font, Face& face, int number, int object)
            : font_(font.shared_from_this()), face_(face), number_(number), object_(object) {}
        int add(std::uint32_t glyph);
        void rememberGroup(std::uint32_t glyph, std::span<const Glyph> glyphs, std::u16string_view text);

        std::shared_ptr<const RealFont> font_;
        Face& face_;
        int number_;
        int object_;
        std::vector<int> advances_;  // -1 if the glyph isn't used
        std::vector<Letter> letters_;
    };

    // Returns null for a font without outlines.
    SizedFont* use(const RealFont& font);

    // Writes all fonts, and returns the entries of the font dictionary.
    std::string finish();

 private:
    Face& faceOf(const Typeface& typeface);
    static void findMissingTexts(Face& face);
    void writeFace(const Face& face);
    void writeUnicodeMap(const Face& face);
    void writeFont(const SizedFont& font);

    PdfFile& file_;
    std::deque<Face> faces_;
    std::deque<SizedFont> fonts_;
    std::unordered_map<std::uint64_t, SizedFont*> known_;  // by RealFont::number()
};

}  // namespace rowvane
