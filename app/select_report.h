#pragma once

#include <string>
#include <vector>

// What a report gets that the library writes for a select.

struct SelectArgument {
    std::u16string name;
    bool isList;
};
// "city" for ":city", each once.
std::vector<SelectArgument> argumentsOf(const std::u16string& select);

// As properties, for a report that is so many pixels wide: as much as there is room for, up to 20 mm.
std::string marginsFor(int width);
// With two decimals, as long as the column has room for them; null otherwise. The rates below 1 keep theirs.
const char* formatForAmounts(double largest);
