#include <algorithm>
#include <utility>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "data/editing/row_edit.h"
#include "data/row_events.h"
#include "host/exports/chains/data_range.h"
#include "objects/column_gob.h"

// Writing rows and columns through chains.

namespace rowvane {

namespace {

using Storage = ChainPart;

class DataWriter {
 public:
    explicit DataWriter(const DataRequest& request)
        : request_(request),
          report_(request.report),
          rows_(report_.table->data()),
          buffer_(rows_.buffer(request.buffer())) {}

    int write(const RVFunctionValue& value) {
        if (const int fault = findRange()) return fault;
        if (hasBlobs(report_, range_)) return RV_CHAIN_FAILED;
        if (isSelected() && !beginAtSelectedRow()) return RV_CHAIN_FAILED;
        const int answer = writeRange(value);
        if (isPrimary() && hasWritten_) groupsChanged(report_);
        return answer;
    }

 private:
    bool isPrimary() const { return request_.buffer() == RVBuffer::Primary; }
    bool isColumn() const { return request_.object.has(Storage::Column); }
    bool isSelected() const { return request_.object.has(Storage::Selected); }
    int rowCount() const { return static_cast<int>(buffer_.size()); }

    // Determines the range from the indexes. Without indexes, it contains all rows, and a list can change
    // their number.
    int findRange() {
        const std::span<const std::uint32_t> indexes = request_.indexes;
        const auto columns = static_cast<std::uint32_t>(report_.table->columnCount());
        range_ = {0, std::max(rowCount() - 1, 0), 1, static_cast<int>(columns)};
        if (isColumn()) range_.firstColumn = range_.lastColumn = request_.object.column;
        if (range_.firstColumn < 1 || range_.columns() < 1) return RV_CHAIN_COLUMN;
        if (indexes.empty()) return 0;

        constexpr std::uint32_t mostRows = 100'000'000;  // scripts never need more
        const bool isItem = !isColumn() && indexes.size() == 2;
        const auto [first, last] = request_.rows();
        if (first == 0 || last > mostRows) return RV_CHAIN_ROW;
        range_.firstRow = static_cast<int>(first) - 1;
        range_.lastRow = static_cast<int>(last) - 1;
        if (isColumn() || indexes.size() == 1) return 0;
        const auto [left, right] = std::minmax(indexes[1], indexes.back());
        if (left == 0 || left > columns || (isItem && right > columns)) return RV_CHAIN_COLUMN;
        range_.firstColumn = static_cast<int>(left);
        range_.lastColumn = static_cast<int>(std::min(right, columns));
        return 0;
    }

    int writeRange(const RVFunctionValue& value) {
        if (value.type == RV_OBJECT) return RV_CHAIN_TYPE;
        if (value.type == RV_LIST) return writeList(value);
        const bool isStructure = value.type == RV_STRUCTURE;
        if (isStructure && isSelected()) return writeSelected(value);
        if (!isStructure && range_.columns() != 1) return RV_CHAIN_FAILED;
        ensureRows(range_.lastRow);
        return isStructure ? writeRow(range_.firstRow, value)
                           : writeItem(range_.firstRow, range_.firstColumn, value);
    }

    int writeList(const RVFunctionValue& list) {
        if (list.count < 1 || !list.items) return RV_CHAIN_ROW;
        const std::span<const RVFunctionValue> items(list.items, static_cast<std::size_t>(list.count));
        const bool takesAll = request_.indexes.empty() && !isSelected();
        if (isColumn()) {
            if (!std::ranges::all_of(items, isPlain)) return RV_CHAIN_FAILED;
            if (takesAll) range_.lastRow = list.count - 1;
        } else if (isPlain(items.front())) {  // one row
            if (takesAll) return replaceRows({&list, 1});
            if (request_.indexes.size() != 4) range_.lastColumn = range_.firstColumn + list.count - 1;
            if (range_.lastColumn > report_.table->columnCount()) return RV_CHAIN_COLUMN;
            ensureRows(range_.lastRow);
            return writeRow(range_.firstRow, list);
        } else if (takesAll) {
            return replaceRows(items);
        }
        if (!isSelected()) ensureRows(range_.lastRow);
        std::size_t next = 0;
        for (int row = range_.firstRow; row <= range_.lastRow && row < rowCount() && next < items.size();
             ++row) {
            if (isSelected() && !isSelectedRow(row)) continue;
            const RVFunctionValue& item = items[next++];
            const int fault = isColumn() ? writeItem(row, range_.firstColumn, item) : writeRow(row, item);
            if (fault) return fault;
        }
        return 0;
    }

    // Moves the beginning of the range to the first selected row, which receives a single value. Returns
    // false if no row is selected.
    bool beginAtSelectedRow() {
        while (range_.firstRow < rowCount() && !isSelectedRow(range_.firstRow)) ++range_.firstRow;
        return range_.firstRow <= range_.lastRow && range_.firstRow < rowCount();
    }
    bool isSelectedRow(int row) const {
        return report_.selectedRows.contains(buffer_[static_cast<std::size_t>(row)]->id);
    }
    int writeSelected(const RVFunctionValue& structure) {
        for (int row = range_.firstRow; row <= range_.lastRow && row < rowCount(); ++row)
            if (isSelectedRow(row))
                if (const int fault = writeRow(row, structure)) return fault;
        return 0;
    }

    // Writes one value for each column, or the same value to all columns.
    int writeRow(int row, const RVFunctionValue& values) {
        if (const int fault = checkRow(values)) return fault;
        for (int column = range_.firstColumn; column <= range_.lastColumn; ++column)
            if (const int fault = writeItem(row, column, valueFor(values, column))) return fault;
        return 0;
    }
    int checkRow(const RVFunctionValue& values) const {
        if (isPlain(values)) return 0;
        if (values.type == RV_OBJECT || values.count < 0 || (values.count > 0 && !values.items))
            return RV_CHAIN_TYPE;
        if (values.count != range_.columns()) return RV_CHAIN_COLUMN;
        const bool isFlat = std::all_of(values.items, values.items + values.count, isPlain);
        return isFlat ? 0 : int{values.type == RV_LIST ? RV_CHAIN_FAILED : RV_CHAIN_TYPE};
    }
    const RVFunctionValue& valueFor(const RVFunctionValue& values, int column) const {
        return isPlain(values) ? values : values.items[column - range_.firstColumn];
    }

    int writeItem(int row, int column, const RVFunctionValue& value) {
        const auto item = itemValue(value, rows_.columnType(column));
        if (!item) return RV_CHAIN_TYPE;
        RVRowRecord& record = *buffer_[static_cast<std::size_t>(row)];
        if (request_.object.has(Storage::Original) && record.hasOriginals()) {
            if (!rows_.setOriginal(record, column, *item)) return RV_CHAIN_TYPE;
        } else if (!rows_.changeItem(record, column, *item)) {
            return RV_CHAIN_TYPE;
        }
        hasWritten_ = true;
        if (isPrimary()) itemChanged(report_, row, column);
        return 0;
    }

    // Appends rows until this one exists. In the primary buffer, they get the initial values of their
    // columns.
    void ensureRows(int last) {
        const int before = rowCount();
        while (rowCount() <= last) {
            if (isPrimary()) {
                rvRowSetInitialValues(report_, RVBuffer::Primary);
                continue;
            }
            buffer_.push_back(rows_.newRow());
            rows_.setMarks(*buffer_.back(),
                           {.isNew = true, .isDeleted = request_.buffer() == RVBuffer::Delete});
        }
        if (rowCount() == before) return;
        hasWritten_ = true;
        if (isPrimary()) rowsInserted(report_, before, rowCount() - before);
    }

    // Replaces all rows, but only if all items of the new ones can be stored.
    int replaceRows(std::span<const RVFunctionValue> lines) {
        if (lines.size() == 1) range_.lastColumn = report_.table->columnCount();
        RVDataBuffer made;
        int fault = 0;
        for (const RVFunctionValue& line : lines) {
            made.push_back(rows_.newRow());
            rows_.setMarks(*made.back(), {.isNew = true, .isDeleted = request_.buffer() == RVBuffer::Delete});
            fault = checkRow(line);
            for (int column = range_.firstColumn; fault == 0 && column <= range_.lastColumn; ++column) {
                const auto item = itemValue(valueFor(line, column), rows_.columnType(column));
                if (!item || !rows_.changeItem(*made.back(), column, *item)) fault = RV_CHAIN_TYPE;
            }
            if (fault != 0) break;
        }
        if (fault == 0) std::swap(buffer_, made);
        for (RVRowRecord* row : made) rows_.destroyRow(row);
        if (fault != 0 || !isPrimary()) return fault;
        range_.firstRow = 0;
        range_.lastRow = rowCount() - 1;
        rowsReplaced(report_);
        hasWritten_ = true;
        return 0;
    }

    const DataRequest& request_;
    RVInstance& report_;
    RowSet& rows_;
    RVDataBuffer& buffer_;
    DataRange range_;
    bool hasWritten_ = false;
};

}  // namespace

int writeData(const DataRequest& request, const RVFunctionValue& value) {
    return DataWriter(request).write(value);
}

}  // namespace rowvane
