#pragma once

#include <optional>
#include <string>

namespace rowvane {

class RVInstance;

// While the control looks for something, its cells hold criteria, not values. Takes a typed one into its cell
// as rvAcceptText does. Row from 0.
bool rvQueryCriteriaValidate(RVInstance&, std::optional<std::u16string> text, int column, int row);

// Whether a text is a criterion for the column. Implemented in control/.
bool rvQueryCriterionParse(RVInstance&, std::u16string_view text, int column, int row);

}  // namespace rowvane
