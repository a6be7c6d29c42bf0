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

// Properties for a report that is so many pixels wide: landscape where it needs that, and margins as there is
// room for them, up to 20 mm.
std::string paperFor(int width);
// An expression for how many decimals an amount has: 0, from 2 to 6, or without an end, as a third has them.
constexpr int endlessDecimals = 7;
std::string decimalsOf(const std::string& amount);
// With so many decimals, as long as the column has room for them; empty otherwise. The rates below 1 keep
// theirs.
std::string formatForAmounts(double largest, int decimals);
