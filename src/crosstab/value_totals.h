#pragma once

#include <string>
#include <string_view>

namespace rowvane {

// Returns the function that computes totals of an expression over several columns or rows, such as "sum" for
// "count(id for crosstab)". Returns an empty string if totals can't be computed from the values, such as for
// percentages.
std::u16string totalFunction(std::u16string_view value);
// Returns the function that older layouts use. They also contain totals for other expressions that begin with
// such a call.
std::u16string formerTotalFunction(std::u16string_view value);

}  // namespace rowvane
