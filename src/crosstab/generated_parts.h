#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <unordered_map>

#include "syntaxgen/generated_text.h"

namespace rowvane {

class RVGob;
class RVInstance;

// What a generated object of a crosstab is there for.
struct GeneratedPart {
    enum class Kind : std::uint8_t {
        Column,         // of the table, or the total of a row
        Title,          // over all column values: "Year"
        Heading,        // of a row value or a value: "Region", "Sum Of Amount"
        ColumnHeading,  // a column value: "@year", or "2024"
        TotalHeading,   // "2024 Total", "Grand Total"
        TotalLabel,     // the same for rows, where it stands before the totals
        Total,          // of a column
    };
    Kind kind;
    std::u16string of = {};  // the expression to which it belongs in the lists; empty: to all

    auto operator<=>(const GeneratedPart&) const = default;
};

// Knows the generated objects of a crosstab, as a definition holds them or with all their columns. They are
// known by where they stand and over which column, since texts and names may be anybody's.
class GeneratedParts {
 public:
    // The lists are those for which it was laid out.
    GeneratedParts(RVInstance& crosstab, const CrosstabLists&);

    // Null for what people put there themselves.
    const GeneratedPart* of(const RVGob&) const;

 private:
    std::unordered_map<const RVGob*, GeneratedPart> parts_;
};

}  // namespace rowvane
