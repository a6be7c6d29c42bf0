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

// The attributes of a statement.
struct StatementAttributes {
    // Before whose own parentheses they stand: table(column=(…)). Empty for its own.
    std::u16string_view inside;
    const AttributeTable& table;
    void* object;                                  // with the defaults
    std::vector<std::u16string_view> needed = {};  // without which the statement is refused
};
using AttributeVisit = std::function<void(const StatementAttributes&)>;

// A statement of the definition syntax: its keyword and who reads what stands between its parentheses.
struct Statement {
    const char16_t* keyword;  // lower case
    const char16_t* meaning;  // for people
    // The number is that of header[2]; 1 without one. False on a fault.
    bool (*read)(RVSyntaxContext&, int number);
    void (*attributes)(const AttributeVisit&) = nullptr;
    bool needsTable = false;  // its expressions name columns, so the data source has to be known
    bool creatable = false;   // a Modify may create such an object while the control runs
    // Of settings for one kind of output: those that a report has without the statement. Reports write them
    // in the order in which they are listed.
    std::unique_ptr<RVSettings> (*defaults)(const RVInstance&) = nullptr;
};

// All statements. Filled in where every folder is known: host/statements.cpp.
std::span<const Statement> statements();
const Statement* findStatement(std::u16string_view keyword);

}  // namespace rowvane
