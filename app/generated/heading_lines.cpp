#include "generated/heading_lines.h"

#include <algorithm>
#include <sstream>

HeadingLines::HeadingLines(const std::string& text, const GeneratedObject& shownIn, const TextWidths& widths)
    : blank_(widths.ofText(" ", shownIn)),
      // A measured word includes some padding, which a line needs only once.
      exactBlank_(widths.ofText("n n", shownIn) - 2 * widths.ofText("n", shownIn)) {
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        lines_.emplace_back();
        for (std::string word; words >> word;) lines_.back().push_back(widths.ofText(word, shownIn));
    }
    if (lines_.empty()) lines_.emplace_back();
}

int HeadingLines::in(double width) const {
    return count(width, exactBlank_);
}

int HeadingLines::count(double width, double blank) const {
    int count = 0;
    for (const std::vector<double>& words : lines_) {
        ++count;
        double line = 0;
        for (double word : words) {
            if (line > 0 && line + blank + word > width) ++count, line = 0;
            line += word + (line > 0 ? blank : 0);
        }
    }
    return count;
}

double HeadingLines::widthFor(int lines) const {
    constexpr double step = 2;
    double width = 0;
    for (const std::vector<double>& words : lines_)
        for (double word : words) width = std::max(width, word);
    while (count(width, blank_) > std::max(lines, least())) width += step;
    return width;
}
