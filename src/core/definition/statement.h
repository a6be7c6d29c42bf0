#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "core/definition/syntax_context.h"

namespace rowvane {

class AttributeTable;
class RVSettings;

// The attributes in one pair of parentheses of a statement.
struct StatementAttributes {
    // The keyword before these parentheses, if they are inside the statement: "column" for table(column=(…)).
    // Otherwise empty.
    std::u16string_view inside;
    const AttributeTable& table;
    void* object;                                  // an object with the default values
    std::vector<std::u16string_view> needed = {};  // the attributes that are required
};
using AttributeVisit = std::function<void(const StatementAttributes&)>;

// A statement of the definition syntax: its keyword, and the function that reads its contents.
struct Statement {
    const char16_t* keyword;  // lower case
    const char16_t* meaning;  // a short description for the user
    // Reads the statement. `number` is that of header[2], and 1 for other statements. Returns false if there
    // is an error.
    bool (*read)(RVSyntaxContext&, int number);
    void (*attributes)(const AttributeVisit&) = nullptr;
    // The data source must be defined before, because expressions refer to its columns.
    bool needsTable = false;
    bool creatable = false;  // Modify can create such an object in a running control
    // For settings of one kind of output: creates the settings of reports that don't contain the statement.
    // They are written in the order of the list of statements.
    std::unique_ptr<RVSettings> (*defaults)(const RVInstance&) = nullptr;
};

// Returns all statements. Implemented in host/statements.cpp.
std::span<const Statement> statements();
const Statement* findStatement(std::u16string_view keyword);

}  // namespace rowvane
