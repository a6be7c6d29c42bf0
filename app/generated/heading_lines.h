#pragma once

#include <string>
#include <vector>

#include "generated/text_widths.h"

// Divides a heading into lines.
class HeadingLines {
 public:
    HeadingLines(const std::string& text, const GeneratedObject& shownIn, const TextWidths&);

    int in(double width) const;
    // Returns the minimum width in which the heading has at most this number of lines. The longest word
    // always fits.
    double widthFor(int lines) const;
    int least() const { return static_cast<int>(lines_.size()); }  // the number of explicit lines

 private:
    int count(double width, double blank) const;

    std::vector<std::vector<double>> lines_;  // the width of each word
    double blank_, exactBlank_;
};
