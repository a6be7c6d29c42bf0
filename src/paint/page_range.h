#pragma once

#include <string_view>
#include <vector>

namespace rowvane {

// The pages that the user wants to print.
class PageRange {
 public:
    enum class Include : unsigned char { All, Even, Odd };

    // Reads text such as "2,5,8-10,90-". Stops at the first error, and keeps the ranges before it. If there
    // are none, all pages are printed.
    PageRange(std::u16string_view text, Include include);

    // Returns whether the text contains no error.
    bool isComplete() const { return isComplete_; }
    bool contains(int page) const;

 private:
    struct Span {
        int first, last;
    };
    std::vector<Span> spans_;
    Include include_;
    bool isComplete_ = false;
};

}  // namespace rowvane
