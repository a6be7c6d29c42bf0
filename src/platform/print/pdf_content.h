#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/print/pdf_fonts.h"

namespace rowvane {

// The operators of one page, in pixels with y upwards and colours as 0x00bbggrr. It leaves out what is in
// force already: a report sets the same few fonts and colours again and again.
class PdfContent {
 public:
    explicit PdfContent(PdfFonts& fonts) : fonts_(fonts) {}

    const std::string& operators() const { return operators_; }
    // The whole page, with everything closed that is still open.
    std::string finish();

    // Any operators that belong outside of text and keep fonts, colours and lines.
    std::string& graphics();
    void fillColor(std::uint32_t color) { setColor(color, state_.fill, " rg\n", " g\n"); }
    // Fills with a named pattern until the next colour.
    void fillPattern(std::string_view name);
    // How lines are drawn: dashes and gaps in turn, so many pixels to each unit of their length.
    void pen(std::uint32_t color, int width, std::span<const int> dashes = {}, double unit = 1);
    void save();
    // Never fails, since destructors call it: finish() tells that there was no memory.
    void restore() noexcept;

    // Draws a run whose origin is at x, y.
    void text(int x, int y, const GlyphRun& run, std::uint32_t color);

 private:
    static constexpr std::uint32_t noColor = 0xFFFFFFFF;

    // What save and restore keep, as a page begins.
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
    // Writes letters that need nothing but their bytes, and returns the first glyph that needs more.
    const Glyph* showLetters(const GlyphRun& run, const Glyph* glyph, int& x);

    PdfFonts& fonts_;
    std::string operators_;
    State state_;
    std::vector<State> saved_;
    bool inText_ = false;
    bool isIncomplete_ = false;
    bool turned_ = false;  // the text matrix is not upright
    int lineX_ = 0;
    int lineY_ = 0;
};

// Appends a text as PDF strings outside of pages have it.
void appendTextString(std::string& target, std::u16string_view text);

}  // namespace rowvane
