#pragma once

#include <string_view>
#include <vector>

namespace rowvane {

// The pages that a print job takes.
class PageRange {
 public:
    enum class Include : unsigned char { All, Even, Odd };

    // "2,5,8-10"; every page without a text. Reading ends where the text can't be understood, and what was
    // read before it counts.
    PageRange(std::u16string_view text, Include include);

    bool contains(int page) const;

 private:
    struct Span {
        int first, last;
    };
    std::vector<Span> spans_;
    Include include_;
};

}  // namespace rowvane
