#pragma once

#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "expr/node.h"

namespace rowvane {

struct RVBuiltinFunction {
    std::u16string_view name;  // upper case
    RVExprOpcode opcode;
    const char* arguments;    // see functions.def; null if the parser has its own code for the function
    const char16_t* shown;    // the template in dialogs, or null if they don't list the function
    const char16_t* meaning;  // for the user; null for reserved names, which are refused
};

// Sorted by name.
std::span<const RVBuiltinFunction> builtinFunctions();

// Finds a function by its name in any case. Returns null if there is none.
const RVBuiltinFunction* findFunction(std::u16string_view name);

// Returns the template of a function as it is inserted into an expression, such as "sum( #x for group 1 )".
// The scope specifies the rows of aggregates: a group from 1, pageRows, objectRows, or any other value for
// all rows.
std::vector<std::u16string> functionTemplates(int scope);
std::u16string functionTemplate(const RVBuiltinFunction&, int scope);

}  // namespace rowvane
