#include "generated/key_columns.h"

#include "rowvane/rowvane.h"
#include "text.h"

namespace {

// Encloses each part of a name such as "shop.Order Items" in quotes, unless the server has already done this.
std::string quoted(const std::string& table, char quote) {
    if (table.find('"') != table.npos) return table;
    std::string name(1, quote);
    for (char sign : table) {
        if (sign == '.')
            name += {quote, '.', quote};
        else
            name += sign == quote ? std::string(2, quote) : std::string(1, sign);
    }
    return name + quote;
}

}  // namespace

// The library marks key columns only in definitions that can save changes, which excludes groups and joins.
// So let it generate a definition for each whole table.
std::set<std::string> keyColumns(RVHandle report, RVTransactionHandle transaction) {
    const std::string columns = "rowvane.table.columns";
    std::set<std::string> tables, keys;
    for (const std::string& column : namesIn(report, columns)) {
        const std::string name = propertyOf(report, column + ".dbname");
        if (const std::size_t dot = name.rfind('.'); dot != name.npos) tables.insert(name.substr(0, dot));
    }
    constexpr char quotes[] = {'"', '`'};  // standard SQL, MariaDB
    for (const std::string& table : tables) {
        for (char quote : quotes) {
            char16_t error[256] = {};
            char16_t* definition =
                rvSyntaxFromSQL(transaction, toUtf16("SELECT * FROM " + quoted(table, quote)).c_str(),
                                nullptr, 0, u"style(type=tabular)", error);
            const RVHandle whole = definition ? rvCompile(definition, error, nullptr, nullptr) : nullptr;
            rvStgFree(nullptr, definition);
            if (!whole) continue;
            for (const std::string& column : namesIn(whole, columns))
                if (propertyOf(whole, column + ".key") == "yes")
                    keys.insert(propertyOf(whole, column + ".dbname"));
            rvFree(whole);
            break;
        }
    }
    return keys;
}
