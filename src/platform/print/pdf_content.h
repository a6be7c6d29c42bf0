#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/print/pdf_fonts.h"

namespace rowvane {

// Writes the operators of a page. Coordinates are in pixels with y pointing up, colors are 0x00bbggrr.
// Settings are only written when they change, because reports use few fonts and colors.
class PdfContent {
 public:
    explicit PdfContent(PdfFonts& fonts) : fonts_(fonts) {}

    const std::string& operators() const { return operators_; }
    // Returns the complete page, and closes all open elements.
    std::string finish();

    // Returns the string for operators that aren't allowed within text. These operators must not change
    // fonts, colors and line styles.
    std::string& graphics();
    void fillColor(std::uint32_t color) { setColor(color, state_.fill, " rg\n", " g\n"); }
    // Uses a named pattern for filling until the next color.
    void fillPattern(std::string_view name);
    // Sets the style of lines. `dashes` contains the lengths of dashes and gaps in units, and `unit` is the
    // number of pixels in a unit.
    void pen(std::uint32_t color, int width, std::span<const int> dashes = {}, double unit = 1);
    void save();
    // Doesn't throw, because destructors call it. If there isn't enough memory, finish() reports this.
    void restore() noexcept;

    // Draws a run of glyphs whose origin is at (x, y).
    void text(int x, int y, const GlyphRun& run, std::uint32_t color);

 private:
    static constexpr std::uint32_t noColor = 0xFFFFFFFF;

    // The state that save() and restore() manage, with the initial values of a page.
    struct State {
        std::uint32_t fill = 0;
        std::uint32_t stroke = 0;
        int lineWidth = 1;
        std::span<const int> dashes = {};
        PdfFonts::SizedFont* font = nullptr;
        double stretch = 1;
        bool outlinesText = false;
    };

    void setColor(std::uint32_t color, std::uint32_t& current, std::string_view colored,
                  std::string_view gray);
    void number(int value, char after);
    void endText();
    void showGlyphs(const GlyphRun& run);
    // Writes glyphs that need no adjustment, and returns the first one that does.
    const Glyph* showLetters(const GlyphRun& run, const Glyph* glyph, int& x);

    PdfFonts& fonts_;
    std::string operators_;
    State state_;
    std::vector<State> saved_;
    bool inText_ = false;
    bool isIncomplete_ = false;
    bool turned_ = false;  // the text is rotated
    int lineX_ = 0;
    int lineY_ = 0;
};

// Appends a string in the form that is used outside of pages.
void appendTextString(std::string& target, std::u16string_view text);

}  // namespace rowvane
