#pragma once

#include <span>
#include <string_view>

#include "expr/node.h"

namespace rowvane {

struct RVBuiltinFunction {
    std::u16string_view name;  // upper case
    RVExprOpcode opcode;
    const char* arguments;  // see functions.def; none for a syntax of its own
};

// Sorted by name.
std::span<const RVBuiltinFunction> builtinFunctions();
// In any case; none if there is no such function.
const RVBuiltinFunction* findFunction(std::u16string_view name);

}  // namespace rowvane
