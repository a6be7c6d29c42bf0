#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <unordered_map>

#include "syntaxgen/generated_text.h"

namespace rowvane {

class RVGob;
class RVInstance;

// The purpose of a generated object of a crosstab.
struct GeneratedPart {
    enum class Kind : std::uint8_t {
        Column,         // a column of the table, or the total of a row
        Title,          // above all column values: "Year"
        Heading,        // above a row value or value: "Region", "Sum Of Amount"
        ColumnHeading,  // above a group of columns: "@year", or "2024"
        TotalHeading,   // "2024 Total", "Grand Total"
        TotalLabel,     // before the totals of columns
        Total,          // the total of a column
    };
    Kind kind;
    std::u16string of = {};  // the expression of the lists to which it belongs; empty if it belongs to all

    auto operator<=>(const GeneratedPart&) const = default;
};

// Finds the generated objects of a crosstab, in its definition or among its generated columns. They are
// identified by their position and their column, because the user can change names and texts.
class GeneratedParts {
 public:
    // The lists are those for which the layout was generated.
    GeneratedParts(RVInstance& crosstab, const CrosstabLists&);

    // Returns null if the user has added the object.
    const GeneratedPart* of(const RVGob&) const;

 private:
    std::unordered_map<const RVGob*, GeneratedPart> parts_;
};

}  // namespace rowvane
