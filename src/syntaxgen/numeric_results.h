#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace rowvane {

class Database;

// Returns whether a column in the result of a select is a number for all rows, as in "SELECT pay * 2" or
// "SELECT max(pay, 0)". Databases don't report the type of such an expression if the select returns no rows.
// `names` are the names of all columns in the result, and `column` is an index of them.
bool isNumericResult(std::u16string_view select, const std::vector<std::u16string>& names, std::size_t column,
                     Database&);

}  // namespace rowvane
