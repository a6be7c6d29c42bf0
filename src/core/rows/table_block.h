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

// The search criteria that the user enters in query mode: see data/query/query_mode.h.
struct RVQueryCriteria {
    RowSet rows;                // contains a text column for each column of the data source
    bool sorts = false;         // the first row specifies the sort order
    bool sortByName = false;    // sorts by the names in the statement, not by their positions
    bool areForSelect = false;  // they become part of a new select, whose arguments they can read
};

// The data source of a definition (columns, statement and update rules) and its rows in three buffers. All
// code reads items through this class. It knows whether a value is null, the original one, on disk, or shared
// with another control.
class RVTableBlock {
 public:
    int columnCount() const { return static_cast<int>(columns_.size()); }
    const RVColumnDef& column(int number) const { return columns_[static_cast<std::size_t>(number) - 1]; }
    RVColumnDef& column(int number) { return columns_[static_cast<std::size_t>(number) - 1]; }
    // Returns 0 if there is no such column.
    int findColumn(std::u16string_view lowerCaseName) const;
    void addColumn(RVColumnDef);
    // Replaces all columns and deletes all rows, including those of a nested report that are currently shown.
    void replaceColumns(std::vector<RVColumnDef>);
    // Returns the compiled code table of a column. It is empty if the column has none.
    const RVCodeTable& codeTable(int column) const;

    RVTableSource source;
    RVTransaction transaction;
    // For each column, where its documents are stored, as objects have specified. Null if no object has ever
    // shown the column. While an object shows the column, ask this object (data/update/blob_cells.h).
    std::vector<std::shared_ptr<const DocumentPlace>> documentPlaces;

    // The rows that are shown: the data, or the search criteria in query mode.
    RowSet& rows() { return *rows_; }
    const RowSet& rows() const { return *rows_; }
    // The data: the own rows, or those of another RowSet with the same columns, such as the rows of another
    // control or of a nested report. Such a RowSet must exist until other rows are shown. showData(nullptr)
    // shows the own rows.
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
    std::unique_ptr<RVQueryCriteria> criteria;  // null until the user first uses query mode
    // The search criteria of the last retrieve, cell by cell. Empty before the first one.
    std::optional<std::vector<std::u16string>> searched;
    void showCriteria(bool shown) {
        rows_ = shown ? &criteria->rows : data_;
        log.everythingChanged();
    }
    RowSet& ownRows() { return *ownRows_; }
    // The rows that are part of the definition. A running control stores them separately.
    const RowSet& definitionRows() const { return definitionRows_ ? *definitionRows_ : *ownRows_; }
    void keepDefinitionRows();
    // Takes over the RowSet of the block that this one replaces, and empties it. So pointers to the RowSet
    // stay valid.
    void takePlaceOfRows(RVTableBlock& before);

    // Rows of the primary buffer, numbered from 0. row() returns null for other numbers.
    int rowCount() const { return static_cast<int>(rows_->primary.size()); }
    const RVRowRecord* row(int index) const { return const_cast<RVTableBlock*>(this)->row(index); }
    RVRowRecord* row(int index) {
        return index >= 0 && index < rowCount() ? rows_->primary[static_cast<std::size_t>(index)] : nullptr;
    }

    // These functions read items. If the item is null or its type doesn't fit, they return the null value of
    // the type. Strings are valid until the row is changed or deleted.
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

    // --- The state of the control
    // The current row and cell. They are only changed by data/editing/current_cell.h, which also updates them
    // when rows move.
    std::int32_t currentRow = -1;
    std::int32_t currentColumn = 0;  // 0 if there is no current cell
    // If a detail band shows several rows, currentRow is the first one, and this is the distance from it to
    // the row of the current cell.
    std::int32_t currentRowInDetail = 0;
    RowIdentity currentRowName;
    // The current cell that was last reported to the event handler.
    struct ToldCell {
        std::int32_t row = -1, column = 0;
        RowIdentity name;

        bool operator==(const ToldCell&) const = default;
    } toldCell;
    std::int32_t firstVisibleRow = 0, lastVisibleRow = 0;
    // Recent changes of the rows, for results that are computed from many rows.
    RowLog log;
    RowLog::Moment now() const { return log.now(rowCount()); }
    // Incremented when rows are inserted, deleted or moved. After calls to the host program, code compares it
    // before it uses row numbers.
    std::uint32_t rowMoves = 0;

    // Heights that were set for individual rows, in report units, by row id.
    std::unordered_map<std::uint32_t, std::int32_t> rowHeights;
    std::uint64_t rowsGeneration = 0;  // of the rows to which these ids refer

    // --- Sharing rows: see data/exchange/sharing.h
    RVInstance* sharePrimary = nullptr;  // the control whose rows are shown
    std::vector<RVInstance*> sharers;  // the controls that show these rows, in the order in which they joined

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
