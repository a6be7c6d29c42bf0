#pragma once

#include <string>
#include <string_view>

namespace rowvane {

class RVColumnGob;

// How a column is edited while people type criteria into it, for its object and column in a definition. Lists
// stay lists, in which other texts can be typed.
struct CriteriaEdit {
    std::u16string attributes, values;
};
CriteriaEdit criteriaEdit(const RVColumnGob&, std::u16string_view values);

}  // namespace rowvane
