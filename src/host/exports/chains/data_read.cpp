#include <algorithm>
#include <tuple>
#include <vector>

#include "core/control_view.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "host/exports/chains/data_range.h"
#include "objects/compute_gob.h"

// Reading rows, columns and computed fields through chains.

namespace rowvane {

bool hasBlobs(const RVInstance& report, const DataRange& range) {
    for (int column = range.firstColumn; column <= range.lastColumn; ++column) {
        const RVColumnType type = report.table->column(column).type;
        if (type == RVColumnType::Blob || type == RVColumnType::LargeValue) return true;
    }
    return false;
}

namespace {

using Storage = ChainPart;

class DataReader {
 public:
    DataReader(const DataRequest& request, ValueMemory& memory)
        : request_(request),
          memory_(memory),
          rows_(request.report.table->data()),
          buffer_(rows_.buffer(request.buffer())),
          version_(request.object.has(Storage::Original) ? CellVersion::Original : CellVersion::Current) {}

    int read(RVFunctionValue& value) {
        const Storage& object = request_.object;
        const std::span<const std::uint32_t> indexes = request_.indexes;
        const bool isData = !object.has(Storage::Column | Storage::Computed);
        if (!indexes.empty() && request_.rows().first == 0) return RV_CHAIN_ROW;
        if (object.has(Storage::Selected)) return readSelected(value);
        if (isData && indexes.size() == 2) return readItem(indexes[0], indexes[1], value);
        if (!isData && indexes.size() == 1) return readItem(indexes[0], column(), value);
        return readRange(value);
    }

 private:
    int columnCount() const { return request_.report.table->columnCount(); }
    int column() const {
        const Storage& object = request_.object;
        return object.has(Storage::Computed) ? columnNumber(request_.report, object.name) : object.column;
    }

    int readItem(std::uint32_t row, std::int64_t column, RVFunctionValue& value) {
        const bool isComputed = column >= firstComputedField;
        if (column < 1 || (!isComputed && column > columnCount())) return RV_CHAIN_COLUMN;
        if (isComputed)
            return readComputed(row - 1, static_cast<int>(column), value) ? 0 : int{RV_CHAIN_FAILED};
        const auto number = static_cast<int>(column);
        if (row > buffer_.size()) {
            if (request_.object.has(Storage::Primary)) return RV_CHAIN_ROW;
            const RVColumnType type = rows_.columnType(number);
            const bool isNumber = type == RVColumnType::Number || type == RVColumnType::Real ||
                                  type == RVColumnType::Long || type == RVColumnType::ULong;
            return isNumber ? RV_CHAIN_NUMBER : RV_CHAIN_FAILED;
        }
        value = cellValue(rows_, *buffer_[row - 1], number, version_, memory_);
        return 0;
    }

    bool readComputed(std::uint32_t row, int number, RVFunctionValue& value) {
        RVInstance& report = request_.report;
        const RVComputeGob* field = rvComputeItemFind(report, number);
        if (!field || row > INT32_MAX) return false;
        if (report.view) report.view->bringUpToDate();
        const auto at = static_cast<int>(row);
        const auto finish = [&](int answer, const RVFunctionValue& found) {
            value = answer == 0 ? found : RVFunctionValue{};
            return answer == 0 || answer == RV_ERR_NULL;
        };
        switch (field->valueType()) {
            case RVColumnType::Number: {
                double found = 0;
                const int answer = rvComputeItemGetDouble(report, number, at, found);
                return finish(answer, {.type = RV_NUMBER, .number = found});
            }
            case RVColumnType::Decimal: {
                Decimal found;
                const int answer = rvComputeItemGetDecimal(report, number, at, found);
                return finish(answer, {.type = RV_DECIMAL,
                                       .number = found.isNull() ? 0 : toDouble(found),
                                       .decimal = std::bit_cast<::RVDecimal>(found)});
            }
            case RVColumnType::Char: {
                std::u16string found;
                const int answer = rvComputeItemGetString(report, number, at, found);
                return finish(answer, textValue(found, memory_));
            }
            default: {
                DateTime found;
                const int answer = rvComputeItemGetDateTime(report, number, at, found);
                return finish(answer, {.type = static_cast<std::int32_t>(field->valueType()),
                                       .moment = std::bit_cast<::RVDateTime>(found)});
            }
        }
    }

    // Returns the numbers of the selected rows, from 0.
    std::vector<std::uint32_t> selectedRows() const {
        std::vector<std::uint32_t> selected;
        for (std::uint32_t row = 0; row < buffer_.size(); ++row)
            if (request_.report.selectedRows.contains(buffer_[row]->id)) selected.push_back(row);
        return selected;
    }

    int readSelected(RVFunctionValue& value) {
        const DataRange range = {.firstColumn = isColumn() ? column() : 1,
                                 .lastColumn = isColumn() ? column() : columnCount()};
        return readRows(selectedRows(), range, value);
    }

    bool isColumn() const { return request_.object.has(Storage::Column | Storage::Computed); }

    int readRange(RVFunctionValue& value) {
        const std::span<const std::uint32_t> indexes = request_.indexes;
        const std::size_t count = buffer_.size();
        std::size_t first = 1, last = count;
        if (!indexes.empty()) std::tie(first, last) = request_.rows();
        if (count == 0 || first > count) return RV_CHAIN_ROW;
        DataRange range = {.firstColumn = 1, .lastColumn = columnCount()};
        if (isColumn()) {
            range.firstColumn = range.lastColumn = column();
        } else if (indexes.size() == 4) {
            const auto [left, right] = std::minmax(indexes[1], indexes[3]);
            if (left == 0 || left > static_cast<std::uint32_t>(columnCount())) return RV_CHAIN_COLUMN;
            range.firstColumn = static_cast<int>(left);
            range.lastColumn =
                static_cast<int>(std::min<std::uint32_t>(right, static_cast<std::uint32_t>(columnCount())));
        }
        std::vector<std::uint32_t> numbers;
        for (std::size_t row = first; row <= std::min(last, count); ++row)
            numbers.push_back(static_cast<std::uint32_t>(row) - 1);
        return readRows(numbers, range, value);
    }

    int readRows(const std::vector<std::uint32_t>& rows, const DataRange& range, RVFunctionValue& value) {
        const bool isComputed = request_.object.has(Storage::Computed);
        if (!isComputed && hasBlobs(request_.report, range)) return RV_CHAIN_FAILED;
        RVFunctionValue* items = memory_.list(rows.size());
        value = listValue(items, rows.size());
        if (isColumn()) {
            for (std::uint32_t row : rows) {
                if (!isComputed)
                    *items = cellValue(rows_, *buffer_[row], range.firstColumn, version_, memory_);
                else if (!readComputed(row, range.firstColumn, *items))
                    return RV_CHAIN_FAILED;
                ++items;
            }
            return 0;
        }
        // A single row that was requested by its number is returned without a list around it.
        const bool isFlat =
            rows.size() == 1 && request_.indexes.size() == 1 && !request_.object.has(Storage::Data);
        for (std::uint32_t row : rows) *items++ = rowValue(row, range);
        if (isFlat) value = value.items[0];
        return 0;
    }

    RVFunctionValue rowValue(std::uint32_t row, const DataRange& range) {
        const auto columns = static_cast<std::size_t>(range.columns());
        RVFunctionValue* items = memory_.list(columns);
        for (std::size_t i = 0; i < columns; ++i)
            items[i] =
                cellValue(rows_, *buffer_[row], range.firstColumn + static_cast<int>(i), version_, memory_);
        return listValue(items, columns);
    }

    const DataRequest& request_;
    ValueMemory& memory_;
    RowSet& rows_;
    const RVDataBuffer& buffer_;
    CellVersion version_;
};

}  // namespace

int readData(const DataRequest& request, RVFunctionValue& value, ValueMemory& memory) {
    return DataReader(request, memory).read(value);
}

}  // namespace rowvane
