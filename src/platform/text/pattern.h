#pragma once

#include <cstddef>
#include <optional>
#include <string_view>
#include <vector>

namespace rowvane {

// A search pattern, which is compiled once and matched against many texts. It is case-sensitive, and matches
// anywhere in a text.
//
//     ^ $       start of the text (as the first character), end of the text (as the last one)
//     .         any character
//     [a-z_]    one of these characters; [^a-z_] any other character
//     * + ?     the previous character any number of times, at least once, or at most once
//     \x        the character x
class Pattern {
 public:
    // Returns nullopt if the pattern has an unclosed "[", a reversed range such as [z-a], or a "\" at its
    // end.
    static std::optional<Pattern> compile(std::u16string_view pattern);

    // Takes time proportional to the length of the text, for any pattern.
    bool matches(std::u16string_view text) const;

 private:
    struct Range {
        char32_t first;
        char32_t last;
    };
    struct Item {
        std::vector<Range> ranges;
        bool excluded = false;  // matches characters outside all ranges
        bool optional = false;
        bool repeated = false;

        bool accepts(char32_t character) const;
    };
    // The set of items that can match the next character, one bit for each. The bit after the last item means
    // that the pattern has matched.
    class States;

    static bool readSet(std::u16string_view pattern, std::size_t& at, Item& item);

    std::vector<Item> items_;
    bool fromStart_ = false;
    bool toEnd_ = false;
};

}  // namespace rowvane
