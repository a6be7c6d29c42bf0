#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/attributes/code_table.h"
#include "core/attributes/expr_root.h"
#include "core/rows/row_log.h"
#include "core/rows/row_set.h"
#include "core/rows/table_source.h"
#include "core/rows/transaction.h"
#include "core/types.h"

namespace rowvane {

class RVInstance;

// What the user looks for in place of data: data/query/query_mode.h.
struct RVQueryCriteria {
    RowSet rows;              // a text column for each column of the data source
    bool sorts = false;       // the first row says how to sort
    bool sortByName = false;  // by what the statement selects, not by its place
};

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
    void addColumn(RVColumnDef);
    // Others in place of all that there are. The rows go, also where they are those of a parent's row.
    void replaceColumns(std::vector<RVColumnDef>);
    // The column's list of values, compiled; empty without one.
    const RVCodeTable& codeTable(int column) const;

    RVTableSource source;
    RVTransaction transaction;
    // By column, as an object told last; null where none ever did. While one shows the column, ask it
    // (data/update/blob_cells.h).
    std::vector<std::shared_ptr<const DocumentPlace>> documentPlaces;

    // The rows that are shown: the data, or in query mode what the user looks for.
    RowSet& rows() { return *rows_; }
    const RowSet& rows() const { return *rows_; }
    // The data: its own, or others with the same columns (those of another control, of a parent's row), which
    // have to outlive it or be taken away again. Null means its own.
    RowSet& data() { return *data_; }
    const RowSet& data() const { return *data_; }
    void showData(RowSet* rows) {
        data_ = rows_ = rows ? rows : ownRows_.get();
        log.everythingChanged();
        currentRow = -1;
        currentColumn = currentRowInDetail = 0;
        currentRowName = {};
        toldCell = {};
    }
    std::unique_ptr<RVQueryCriteria> criteria;  // null until the user first looked for something
    // By which the rows were retrieved last, cell by cell; none before the first retrieve.
    std::optional<std::vector<std::u16string>> searched;
    void showCriteria(bool shown) {
        rows_ = shown ? &criteria->rows : data_;
        log.everythingChanged();
    }
    RowSet& ownRows() { return *ownRows_; }
    // Those that the definition brings along. A running control keeps them apart from what it shows.
    const RowSet& definitionRows() const { return definitionRows_ ? *definitionRows_ : *ownRows_; }
    void keepDefinitionRows();
    // Has its rows, of which there are none yet, where another block had its own until now.
    void takePlaceOfRows(RVTableBlock& before);

    // Rows of the primary buffer, from 0. Null outside.
    int rowCount() const { return static_cast<int>(rows_->primary.size()); }
    const RVRowRecord* row(int index) const { return const_cast<RVTableBlock*>(this)->row(index); }
    RVRowRecord* row(int index) {
        return index >= 0 && index < rowCount() ? rows_->primary[static_cast<std::size_t>(index)] : nullptr;
    }

    // Cells, for any type that holds such a value; the null form of the type otherwise. Texts are lent until
    // the row changes or goes.
    bool isNull(const RVRowRecord& row, int column, CellVersion version = CellVersion::Current) const {
        return rows_->isNull(row, column, version);
    }
    double number(const RVRowRecord& row, int column, CellVersion version = CellVersion::Current) const {
        return rows_->number(row, column, version);
    }
    std::u16string_view text(const RVRowRecord& row, int column,
                             CellVersion version = CellVersion::Current) const {
        return rows_->text(row, column, version);
    }
    DateTime dateTime(const RVRowRecord& row, int column, CellVersion version = CellVersion::Current) const {
        return rows_->dateTime(row, column, version);
    }
    Decimal decimal(const RVRowRecord& row, int column, CellVersion version = CellVersion::Current) const {
        return rows_->decimal(row, column, version);
    }

    // --- What the control shows
    // Where people are. All others only read it: data/editing/current_cell.h moves it, and keeps it to its
    // row when rows move.
    std::int32_t currentRow = -1;
    std::int32_t currentColumn = 0;  // of the cell in which the user types; 0: none
    std::int32_t currentRowInDetail =
        0;  // that cell's row lies so much further, where a detail band shows several
    RowIdentity currentRowName;
    // Of which cell the owner knows.
    struct ToldCell {
        std::int32_t row = -1, column = 0;
        RowIdentity name;

        bool operator==(const ToldCell&) const = default;
    } toldCell;
    std::int32_t firstVisibleRow = 0, lastVisibleRow = 0;
    // What happened to the rows, for what is computed from many of them.
    RowLog log;
    RowLog::Moment now() const { return log.now(rowCount()); }
    // Raised when rows come or go. Whoever calls to the outside compares it before going on with row numbers.
    std::uint32_t rowMoves = 0;

    // Set for one row alone, in report units, by row id.
    std::unordered_map<std::uint32_t, std::int32_t> rowHeights;
    std::uint64_t rowsGeneration = 0;  // of the rows to which these ids belong

    // --- Sharing: see data/exchange/sharing.h
    RVInstance* sharePrimary = nullptr;  // whose rows are shown
    std::vector<RVInstance*> sharers;    // who shows these rows, in the order in which they joined

 private:
    struct Codes {
        std::u16string values;
        RVCodeTable table;
    };

    std::vector<RVColumnDef> columns_;
    mutable std::unordered_map<int, Codes> codeTables_;
    std::unique_ptr<RowSet> ownRows_ = std::make_unique<RowSet>(), definitionRows_;
    RowSet* data_ = ownRows_.get();
    RowSet* rows_ = ownRows_.get();
};

}  // namespace rowvane
