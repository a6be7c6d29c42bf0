#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>

// Names for the columns and objects of definitions that the library writes itself.

namespace rowvane {

// An identifier made of a text: lower case, of letters, digits, "_" and "$", and no word of the language.
std::u16string rvCleanIdentifier(std::u16string_view text);

struct NameVariant {
    bool forText = false;  // of the text that stands beside the column: "_t"
    int copy = -1;         // which of several rows in one detail band, from 0
    int copies = 1;
};

// A column of a result, as a name is made for it. The number stands in for a missing name.
struct GeneratedColumn {
    std::u16string_view name;  // may name its table: "emp.id"
    std::u16string_view table;
    bool computed = false;
    bool keepsName = false;  // though it is computed
};
// With several tables the name holds that of the table.
std::u16string generateTableName(const GeneratedColumn&, int tables, int number, const NameVariant& = {});
// The same for a column of a crosstab.
std::u16string generateXTableName(std::u16string_view name, int number, const NameVariant& = {});

// "name_1", "name_2", …: the first that isn't taken.
std::u16string rvMakeUniqueName(std::u16string_view name,
                                const std::function<bool(const std::u16string&)>& isTaken,
                                bool forText = false);

// The name itself, or the first like it that isn't taken; it is taken from then on.
std::u16string rvFreeName(std::u16string name, std::set<std::u16string>& taken);

}  // namespace rowvane
