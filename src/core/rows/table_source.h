#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "core/attributes/expr_root.h"
#include "core/types.h"

namespace rowvane {

// A column of the data source. Column numbers start at 1.
struct RVColumnDef {
    std::u16string name;  // lower case
    std::u16string databaseName, databaseAlias;
    RVColumnType type = RVColumnType::Char;
    std::int32_t length = 0;  // characters of a CHAR column, decimals of a DECIMAL column

    bool key = false;
    bool update = false;
    bool updateWhereClause = true;
    bool identity = false;
    bool binaryHex = false;
    bool criteriaDialog = false;
    bool destroyed = false;  // the entry remains, so that the numbers of other columns don't change
    bool added = false;      // while the control was running, so the statement may not select it

    std::u16string initial, values;
    RVAttribute compute, validation, validationMessage;
};

// A declared retrieval argument: arguments=(("region", string)).
struct RVArgument {
    std::u16string name;
    RVColumnType type = RVColumnType::Char;
    bool list = false;
};

// The value of a retrieval argument.
struct RVArgumentValue {
    using Value = std::variant<std::monostate, std::u16string, double, Decimal, DateTime>;

    RVColumnType type = RVColumnType::Char;
    bool list = false;
    std::vector<Value> values;  // one value, unless it is a list
};

// An argument of a stored procedure that writes a row: the source of its value, and the column for the
// result.
struct RVMethodArg {
    enum class Source : std::uint8_t { Column = 1, Compute = 2, Expression = 3, Unused = 6 };
    enum class Direction : std::uint8_t { In = 1, Out = 2, InOut = 3 };

    std::u16string name;
    Source source = Source::Unused;
    Direction direction = Direction::In;
    bool original = false;  // uses the retrieved value of the column
    std::u16string column;  // the name of the column or computed field
    int columnNumber = 0;   // 0 if there is no column with this name
    RVAttribute expression;
};

// How deleted, inserted or modified rows are written to the database: by generated SQL or by a stored
// procedure.
struct RVUpdateMethod {
    bool given = false;
    bool procedure = false;
    std::u16string name;
    std::vector<RVMethodArg> arguments;
};

// The statement that retrieves rows, and the rules for updates: the part of "table(…)" without the columns.
struct RVTableSource {
    enum class Kind : std::uint8_t { None = 1, Retrieve = 2, Procedure = 3, Unbound = 4 };

    // In `text`, this character marks a reference to an argument.
    static constexpr char16_t referenceMark = u'\1';
    struct Reference {
        std::u16string text;  // as written, including the colon
        int argument = 0;     // from 0
    };

    Kind kind = Kind::None;
    std::u16string text;
    std::vector<Reference> references;
    std::vector<RVArgument> arguments;
    std::vector<RVArgumentValue> argumentValues;  // of the last retrieve
    // The numbers of the columns that the statement selects, or 0 for columns that were destroyed. If this is
    // empty, the statement selects all columns in their order. It is filled when columns are added or
    // destroyed.
    std::vector<int> selected;

    std::u16string updateTable;
    // The WHERE clause contains: 0 key columns, 1 key and updatable columns, 2 key and modified columns.
    std::int32_t updateWhere = 0;
    bool updateKeyInPlace = false;
    RVUpdateMethod deleteMethod, insertMethod, updateMethod;

    bool canUpdate() const {
        return !updateTable.empty() || deleteMethod.given || insertMethod.given || updateMethod.given;
    }

    std::vector<SortKey> sort;
    RVAttribute filter;
    bool filterChanged = false;  // it hasn't been applied since
    bool retrieveAsNeeded = false;
    bool storesOnDisk = false;
    std::u16string language, sortSequence;
    std::vector<std::u16string> crosstabData;  // the headings of the columns of a crosstab
    // The values that these headings represent, independent of formats and settings.
    std::u16string crosstabKeys;
};

}  // namespace rowvane
