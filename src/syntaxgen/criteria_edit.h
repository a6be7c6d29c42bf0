#pragma once

#include <string>
#include <string_view>

namespace rowvane {

class RVColumnGob;

// The edit style of a column in query mode, as attributes for its object and as a list of values. Lists
// remain lists, but also accept other text.
struct CriteriaEdit {
    std::u16string attributes, values;
};
CriteriaEdit criteriaEdit(const RVColumnGob&, std::u16string_view values);

}  // namespace rowvane
