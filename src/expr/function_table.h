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
    const char* arguments;  // see functions.def; none for a syntax of its own
    const char16_t* shown;    // how people are offered the function, if they are
    const char16_t* meaning;  // for people; none for a name that is refused
};

// Sorted by name.
std::span<const RVBuiltinFunction> builtinFunctions();

// In any case; none if there is no such function.
const RVBuiltinFunction* findFunction(std::u16string_view name);

// What people are offered when they write an expression: "sum( #x for group 1 )". The scope names the rows of
// aggregates: a group from 1, pageRows, objectRows or anything else for all.
std::vector<std::u16string> functionTemplates(int scope);
std::u16string functionTemplate(const RVBuiltinFunction&, int scope);

}  // namespace rowvane
