#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/expr_root.h"
#include "core/table_source.h"
#include "core/types.h"

namespace rowvane {

class RVDataBuffer;  // data/row_buffer.h
class RVInstance;
class RVRowRecord;  // a compact block; only the table knows its layout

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

    std::u16string initial, values;
    RVAttribute compute, validation, validationMessage;
};

// Which value of a cell: the one shown, or the one that was retrieved.
enum class CellVersion : std::uint8_t { Current, Original };

// The data source of a definition (its columns, statement and update rules) and its rows in three buffers.
// All reading of cells goes through here: whether a value is null, original, kept on disk or shared with
// another control is settled in this one place.
class RVTableBlock {
 public:
    int columnCount() const { return static_cast<int>(columns_.size()); }
    const RVColumnDef& column(int number) const { return columns_[static_cast<std::size_t>(number) - 1]; }
    RVColumnDef& column(int number) { return columns_[static_cast<std::size_t>(number) - 1]; }
    // 0 when there is none.
    int findColumn(std::u16string_view lowerCaseName) const;
    void addColumn(RVColumnDef column) { columns_.push_back(std::move(column)); }

    RVTableSource source;

    // Rows of the primary buffer, from 0. Null outside.
    int rowCount() const;
    const RVRowRecord* row(int index) const;

    // Cells, for any type that holds such a value; the null form of the type otherwise. Texts are lent until
    // the row changes or goes.
    bool isNull(const RVRowRecord&, int column, CellVersion = CellVersion::Current) const;
    double number(const RVRowRecord&, int column, CellVersion = CellVersion::Current) const;
    std::u16string_view text(const RVRowRecord&, int column, CellVersion = CellVersion::Current) const;
    RVDateTime dateTime(const RVRowRecord&, int column, CellVersion = CellVersion::Current) const;
    RVDecimal decimal(const RVRowRecord&, int column, CellVersion = CellVersion::Current) const;

    std::int32_t currentRow = -1;

 private:
    std::vector<RVColumnDef> columns_;
};

}  // namespace rowvane
