#include "snapshot/loaded_rows.h"

#include <algorithm>
#include <limits>
#include <unordered_set>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "crosstab/crosstab_root.h"
#include "data/arrange.h"
#include "data/sort.h"

namespace rowvane {

namespace {

bool areAlike(const StreamColumn& a, const StreamColumn& b) {
    return a.type == b.type && a.width == b.width && a.decimals == b.decimals;
}

bool haveIdsOfTheirOwn(RowSet& rows) {
    std::unordered_set<std::uint32_t> ids;
    for (const RVDataBuffer* buffer : {&rows.primary, &rows.deleted, &rows.filtered})
        for (const RVRowRecord* row : *buffer)
            if (!ids.insert(row->id).second) return false;
    return true;
}

}  // namespace

LoadedRows::LoadedRows(const RVInstance& instance) : instance_(instance), columns_(streamColumns(instance)) {
    rows.setStorage(instance.table->data().isOnDisk());
    for (int column = 1; column <= instance.table->columnCount(); ++column)
        rows.addColumn(instance.table->column(column).type, instance.table->column(column).length);
}

LoadedRows::~LoadedRows() = default;

bool LoadedRows::read(RVStream& stream, RVBuffer code) {
    RowStreamReader reader(stream);
    if (reader.isEmpty()) return true;
    if (crosstabRoot(instance_)) return code != RVBuffer::Primary || readCrosstab(reader);
    if (code == RVBuffer::Primary) {
        std::vector<StreamColumn> stored;
        if (!reader.readColumns(stored) || !std::ranges::equal(stored, columns_, areAlike)) return false;
    }
    if (!reader.readRows(rows, code, columns_)) return false;
    if (reader.states() == RowStates::With) {
        states_ = RowStates::With;
        if (!haveIdsOfTheirOwn(rows)) return false;
    }
    return code != RVBuffer::Primary || reader.readArguments(arguments_);
}

// Reads the rows of a crosstab, which can have any columns.
bool LoadedRows::readCrosstab(RowStreamReader& reader) {
    std::vector<StreamColumn> stored;
    if (!reader.readColumns(stored)) return false;
    crosstabSource_ = makeSourceReport(instance_);
    RVTableBlock& table = *crosstabSource_->table;
    for (StreamColumn& column : stored) {
        const bool isText = column.type == RVColumnType::Char;
        if (column.content != StreamColumn::Content::Value) column.type = RVColumnType::None;
        if (isText && (column.width == 0 || column.width > std::numeric_limits<std::int32_t>::max()))
            return false;
        RVColumnDef definition{.name = column.name, .databaseName = column.name, .type = column.type};
        definition.length = isText ? static_cast<std::int32_t>(column.width) - 1 : column.decimals;
        table.addColumn(std::move(definition));
    }
    return reader.readRows(table.data(), RVBuffer::Primary, stored) && reader.readArguments(arguments_);
}

bool LoadedRows::readOriginalValues(RVStream& stream, RVBuffer code) {
    return crosstabRoot(instance_) || RowStreamReader(stream).readOriginalValues(rows, code, columns_);
}

bool LoadedRows::moveInto(RVInstance& instance) {
    instance.table->source.argumentValues = arguments_;
    if (!crosstabSource_) {
        instance.table->data().exchangeRows(rows);
        return true;
    }
    crosstabSource_->table->source.argumentValues = arguments_;
    if (!takeSourceReport(instance, std::move(crosstabSource_))) return false;
    // Other rows were sorted and filtered when they were saved, but those of a crosstab are computed again.
    rvTableResort(instance);
    rvFilterApply(instance);
    return true;
}

}  // namespace rowvane
