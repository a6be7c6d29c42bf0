#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/print/pdf_fonts.h"

namespace rowvane {

// The operators of one page, in pixels with y upwards and colours as 0x00bbggrr. It leaves out what is in
// force already: a report sets the same few fonts and colours again and again.
class PdfContent {
 public:
    explicit PdfContent(PdfFonts& fonts) : fonts_(fonts) {}

    const std::string& operators() const { return operators_; }
    void clear();

    // Any operators that belong outside of text and keep font and colours.
    std::string& graphics();
    void fillColor(std::uint32_t color) { setColor(color, fill_, " rg\n", " g\n"); }
    void strokeColor(std::uint32_t color) { setColor(color, stroke_, " RG\n", " G\n"); }
    // Fills with a named pattern until the next colour.
    void fillPattern(std::string_view name);
    void save();
    void restore();

    // Draws a run whose origin is at x, y.
    void text(int x, int y, const GlyphRun& run, std::uint32_t color);

 private:
    static constexpr std::uint32_t noColor = 0xFFFFFFFF;

    void setColor(std::uint32_t color, std::uint32_t& current, std::string_view colored,
                  std::string_view gray);
    void number(int value, char after);
    void endText();
    void forget();
    void showGlyphs(const GlyphRun& run);

    PdfFonts& fonts_;
    std::string operators_;
    std::uint32_t fill_ = noColor;
    std::uint32_t stroke_ = noColor;
    PdfFonts::SizedFont* font_ = nullptr;
    double stretch_ = 1;  // 0: not known
    int outline_ = 0;     // the width by which letters are thickened; below 0: not known
    bool inText_ = false;
    bool turned_ = false;  // the text matrix is not upright
    int lineX_ = 0;
    int lineY_ = 0;
};

// Appends a text as PDF strings outside of pages have it.
void appendTextString(std::string& target, std::u16string_view text);

}  // namespace rowvane
