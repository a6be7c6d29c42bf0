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
    bool destroyed = false;  // the entry stays, so that the other columns keep their numbers
    bool added = false;      // to the running report: its statement needn't know the column

    std::u16string initial, values;
    RVAttribute compute, validation, validationMessage;
};

// A declared retrieval argument: arguments=(("region", string)).
struct RVArgument {
    std::u16string name;
    RVColumnType type = RVColumnType::Char;
    bool list = false;
};

// What is given for an argument when rows are retrieved.
struct RVArgumentValue {
    using Value = std::variant<std::monostate, std::u16string, double, Decimal, DateTime>;

    RVColumnType type = RVColumnType::Char;
    bool list = false;
    std::vector<Value> values;  // one, unless it is a list
};

// An argument of a stored procedure that writes a row: where its value comes from, and where an answer goes.
struct RVMethodArg {
    enum class Source : std::uint8_t { Column = 1, Compute = 2, Expression = 3, Unused = 6 };
    enum class Direction : std::uint8_t { In = 1, Out = 2, InOut = 3 };

    std::u16string name;
    Source source = Source::Unused;
    Direction direction = Direction::In;
    bool original = false;  // the column's value as retrieved
    std::u16string column;  // its name, or that of a computed field
    int columnNumber = 0;   // 0 when the name fits no column
    RVAttribute expression;
};

// How rows of one kind (deleted, inserted, changed) are written back: by generated SQL or through a
// procedure.
struct RVUpdateMethod {
    bool given = false;
    bool procedure = false;
    std::u16string name;
    std::vector<RVMethodArg> arguments;
};

// Where the rows come from and how changes go back: the part of "table(…)" beside the columns.
struct RVTableSource {
    enum class Kind : std::uint8_t { None = 1, Retrieve = 2, Procedure = 3, Unbound = 4 };

    // In the text, this character stands where an argument is referred to.
    static constexpr char16_t referenceMark = u'\1';
    struct Reference {
        std::u16string text;  // as written, with its colon
        int argument = 0;     // from 0
    };

    Kind kind = Kind::None;
    std::u16string text;
    std::vector<Reference> references;
    std::vector<RVArgument> arguments;
    std::vector<RVArgumentValue> argumentValues;  // of the last retrieve
    // What the text selects, by the numbers of the columns, 0 for one that is gone. Empty until columns come
    // or go: then it selects all of them in their order.
    std::vector<int> selected;

    std::u16string updateTable;
    std::int32_t updateWhere = 0;  // 0 key columns, 1 key and updatable columns, 2 key and changed columns
    bool updateKeyInPlace = false;
    RVUpdateMethod deleteMethod, insertMethod, updateMethod;

    bool canUpdate() const {
        return !updateTable.empty() || deleteMethod.given || insertMethod.given || updateMethod.given;
    }

    std::vector<SortKey> sort;
    RVAttribute filter;
    bool filterChanged = false;  // since rows were hidden by it
    bool retrieveAsNeeded = false;
    bool storesOnDisk = false;
    std::u16string language, sortSequence;
    std::vector<std::u16string> crosstabData;  // the texts over the columns of a crosstab
    std::u16string crosstabKeys;               // what they stand for, under any settings
};

}  // namespace rowvane
