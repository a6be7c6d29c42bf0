#pragma once

#include <string>
#include <vector>

#include "generated/text_widths.h"

// How the words of a heading stand on lines.
class HeadingLines {
 public:
    HeadingLines(const std::string& text, const GeneratedObject& shownIn, const TextWidths&);

    int in(double width) const;
    // The least width in which it has no more lines than that; its longest word fits in any case.
    double widthFor(int lines) const;
    int least() const { return static_cast<int>(lines_.size()); }  // which it has in any width

 private:
    int count(double width, double blank) const;

    std::vector<std::vector<double>> lines_;  // the widths of their words
    double blank_, exactBlank_;
};
