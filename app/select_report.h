#pragma once

#include <string>
#include <vector>

// Arguments of a SELECT statement.

struct SelectArgument {
    std::u16string name;
    bool isList;
};
// Returns the arguments without their colon, such as "city" for ":city". Each name is listed once.
std::vector<SelectArgument> argumentsOf(const std::u16string& select);
