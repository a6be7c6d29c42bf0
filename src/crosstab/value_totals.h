#pragma once

#include <string>
#include <string_view>

namespace rowvane {

// What sums up the values of an expression over several columns or rows: "sum" for "count(id for crosstab)".
// Empty where they have no total: shares and means of all rows can't be told from those of some.
std::u16string totalFunction(std::u16string_view value);
// The same as older layouts have it, with a total for whatever begins with such a call.
std::u16string formerTotalFunction(std::u16string_view value);

}  // namespace rowvane
