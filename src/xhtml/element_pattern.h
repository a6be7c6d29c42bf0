#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "xhtml/page_bands.h"

namespace rowvane {

// Braces in attributes of a style sheet would begin expressions.
std::u16string literalInSheet(std::u16string_view);

// What the elements of an object have in common on all rows, made of the first ones: markup for a style
// sheet, which takes from the data what a row has of its own.
class ElementPattern {
 public:
    // These texts stand in the elements from which they were read.
    struct Data {
        std::u16string_view text;
        std::vector<std::pair<std::u16string_view, std::u16string_view>> attributes;

        // Not a second value for an attribute.
        bool add(std::u16string_view name, std::u16string_view value);
    };

    ElementPattern(const PageSink::Part& first, std::int32_t rowsInLine);

    const std::u16string& markup() const { return markup_; }
    // Answers false where elements are made another way than the first.
    bool read(Data&, const PageSink::Part&) const;

 private:
    class Maker;
    class Reader;

    // Elements in the order in which they are written.
    struct Step {
        enum class Kind : std::uint8_t {
            Element,
            Constant,      // an attribute that says the same on each row
            Name,          // one with the name of the element, and this behind it
            NameAndLooks,  // classes of the row's own follow
            Value,         // one with the text of the row
            Attribute,     // one with something else of the row
            Caption,       // a text that is the same on each row
            Text,          // that of the row
            Choice,        // the only one in a list that opens as a report
            End
        };
        Kind kind;
        std::u16string name, value;
    };

    std::int32_t placeInLine(const PageSink::Part&) const;

    const std::int32_t rowsInLine_, place_;
    std::vector<Step> steps_;
    std::u16string markup_;
};

}  // namespace rowvane
