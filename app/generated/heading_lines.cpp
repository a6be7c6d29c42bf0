#include "generated/heading_lines.h"

#include <algorithm>
#include <sstream>

HeadingLines::HeadingLines(const std::string& text, const GeneratedObject& shownIn, const TextWidths& widths)
    : blank_(widths.ofText(" ", shownIn)) {
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        lines_.emplace_back();
        for (std::string word; words >> word;) lines_.back().push_back(widths.ofText(word, shownIn));
    }
    if (lines_.empty()) lines_.emplace_back();
}

int HeadingLines::in(double width) const {
    int count = 0;
    for (const std::vector<double>& words : lines_) {
        ++count;
        double line = 0;
        for (double word : words) {
            if (line > 0 && line + blank_ + word > width) ++count, line = 0;
            line += word + (line > 0 ? blank_ : 0);
        }
    }
    return count;
}

double HeadingLines::widthFor(int lines) const {
    constexpr double step = 2;
    double width = 0;
    for (const std::vector<double>& words : lines_)
        for (double word : words) width = std::max(width, word);
    while (in(width) > std::max(lines, least())) width += step;
    return width;
}
