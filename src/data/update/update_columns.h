#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace rowvane {

class Database;
class RVTableBlock;

// The columns of a data source, and how they are used in the statements that write its rows and read them
// again.
class UpdateColumns {
 public:
    struct Column {
        std::u16string name;       // as in statements; empty if no statement contains the column
        bool isWritten = false;    // statements write the value of the row
        bool isCompared = false;   // the row can be found by comparing the database value
        bool isRead = false;       // read again together with the row
        bool isOfOther = false;    // from a joined table: no INSERT contains it, and an UPDATE fails
        bool hasTime = false;      // compared, and has a time
        bool isOfAnyType = false;  // can contain both numbers and text
        bool isDate = false;       // declared as a date, although the report reads a datetime
    };

    // `table` is the name of the updated table as in statements.
    UpdateColumns(const RVTableBlock&, Database&, std::u16string_view table);

    const Column& operator[](int number) const { return columns_[static_cast<std::size_t>(number) - 1]; }
    int count() const { return static_cast<int>(columns_.size()); }

    std::vector<int> keys;
    std::vector<int> toRead;         // the keys, and the other columns that are read again with a row
    std::vector<int> unwrittenKeys;  // keys that keep their values in the database
    std::vector<int> references;     // refer to other rows of the table, as in a tree
    int timestamp = 0;               // 0 if there is none
    int identity = 0;
    std::u16string timestampName;
    bool hasComputedColumns = false;  // the database computes some of the columns

 private:
    std::vector<Column> columns_;
};

}  // namespace rowvane
