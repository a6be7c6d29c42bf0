#pragma once

#include <cstdint>
#include <span>

#include "core/syntax_context.h"

namespace rowvane {

// A statement of the definition syntax: its keyword and who reads what stands between its parentheses.
struct Statement {
    const char16_t* keyword;  // lower case
    // The number is that of header[2]; 1 without one. False on a fault.
    bool (*read)(RVSyntaxContext&, int number);
    bool needsTable = false;  // its expressions name columns, so the data source has to be known
    bool creatable = false;   // a Modify may create such an object while the control runs
};

// All statements. Filled in where every folder is known: host/statements.cpp.
std::span<const Statement> statements();
const Statement* findStatement(std::u16string_view keyword);

}  // namespace rowvane
