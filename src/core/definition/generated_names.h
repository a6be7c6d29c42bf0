#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>

// Creates names for columns and objects in definitions that the library generates.

namespace rowvane {

// Converts a text to an identifier in lower case that consists of letters, digits, "_" and "$".
std::u16string rvCleanIdentifier(std::u16string_view text);

struct NameVariant {
    bool forText = false;  // for the heading of the column: adds "_t"
    int copy = -1;         // if a detail band contains several rows: the number of the row, from 0
    int copies = 1;
};

// A column of a result set. If it has no name, its number is used.
struct GeneratedColumn {
    std::u16string_view name;  // can contain the name of its table: "emp.id"
    std::u16string_view table;
    bool computed = false;
    bool keepsName = false;  // even if it is computed
};
// Returns a name for the column. If the statement selects from several tables, the name contains the table.
std::u16string generateTableName(const GeneratedColumn&, int tables, int number, const NameVariant& = {});
// Returns a name for a column of a crosstab.
std::u16string generateXTableName(std::u16string_view name, int number, const NameVariant& = {});

// Returns the first of "name_1", "name_2", … that isn't taken.
std::u16string rvMakeUniqueName(std::u16string_view name,
                                const std::function<bool(const std::u16string&)>& isTaken,
                                bool forText = false);

// Returns the name itself if it isn't taken, or else a similar one. Adds the result to `taken`.
std::u16string rvFreeName(std::u16string name, std::set<std::u16string>& taken);

}  // namespace rowvane
