#pragma once

#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

namespace rowvane {

// A search pattern, compiled once and matched against many texts. It may match anywhere in a text; case
// matters.
//   ^ $       start (first in the pattern) and end of the text (last)
//   .         any character
//   [a-z_]    one of these, [^a-z_] none of these
//   * + ?     the character before: any number, one or more, one or none
//   \x        x itself
class Pattern {
 public:
    // None for a pattern with an open "[", a range from high to low or a "\" at its end.
    static std::optional<Pattern> compile(std::u16string_view pattern);

    // Takes time in proportion to the text, whatever the pattern.
    bool matches(std::u16string_view text) const;

 private:
    struct Range {
        char32_t first;
        char32_t last;
    };
    struct Item {
        std::vector<Range> ranges;
        bool excluded = false;  // matches what is in none of the ranges
        bool optional = false;
        bool repeated = false;

        bool accepts(char32_t character) const;
    };
    // The items that may come next, a bit each; the one after the last item tells a match.
    class States;

    static bool readSet(std::u16string_view pattern, std::size_t& at, Item& item);

    std::vector<Item> items_;
    bool fromStart_ = false;
    bool toEnd_ = false;
};

}  // namespace rowvane
