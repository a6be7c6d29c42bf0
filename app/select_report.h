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
