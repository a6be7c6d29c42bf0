#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "xhtml/page_bands.h"

namespace rowvane {

// Doubles the braces in an attribute of a style sheet, because single ones enclose expressions.
std::u16string literalInSheet(std::u16string_view);

// The common structure of an object's elements in all rows, derived from the first row. The result is markup
// for an XSLT style sheet, which inserts the data of each row.
class ElementPattern {
 public:
    // The data of an object in one row. The strings are views of the elements from which they were read.
    struct Data {
        std::u16string_view text;
        std::vector<std::pair<std::u16string_view, std::u16string_view>> attributes;

        // Returns false if the attribute already has another value.
        bool add(std::u16string_view name, std::u16string_view value);
    };

    ElementPattern(const PageSink::Part& first, std::int32_t rowsInLine);

    const std::u16string& markup() const { return markup_; }
    // Reads the data of a row from its elements. Returns false if they have another structure than the first
    // row.
    bool read(Data&, const PageSink::Part&) const;

 private:
    class Maker;
    class Reader;

    // A step for each part of the elements, in the order in which they are written.
    struct Step {
        enum class Kind : std::uint8_t {
            Element,
            Constant,      // an attribute with the same value in each row
            Name,          // an attribute that consists of the name of the element and this suffix
            NameAndLooks,  // the same, followed by classes that depend on the row
            Value,         // an attribute with the text of the row
            Attribute,     // an attribute with other data of the row
            Caption,       // a text that is the same in each row
            Text,          // the text of the row
            Choice,        // the only entry of a list that opens as a report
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
