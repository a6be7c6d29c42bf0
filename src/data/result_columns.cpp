#include "data/result_columns.h"

#include "core/table_block.h"

namespace rowvane {

namespace {

// How a value of the database enters a column; Unknown when it can't.
DbType formFor(const RVColumnDef& column, DbType value) {
    auto when = [](bool fits, DbType form) { return fits ? form : DbType::Unknown; };
    bool any = value == DbType::Unknown;
    bool isNumber = any || value == DbType::Double || value == DbType::Decimal || value == DbType::ULong ||
                    value == DbType::Real || value == DbType::Long;
    switch (column.type) {
        case RVColumnType::Char:
            if (column.binaryHex && (any || value == DbType::Blob)) return DbType::Binary;
            return when(any || value == DbType::Text || value == DbType::Binary, any ? DbType::Text : value);
        case RVColumnType::Number:
            return when(isNumber, DbType::Double);
        case RVColumnType::Decimal:
            return when(isNumber, DbType::Decimal);
        case RVColumnType::Real:
            return when(isNumber, DbType::Real);
        case RVColumnType::Long:
            return when(isNumber, DbType::Long);
        case RVColumnType::ULong:
            return when(isNumber, DbType::ULong);
        case RVColumnType::Date:
            return when(any || value == DbType::Date || value == DbType::DateTime, DbType::Date);
        case RVColumnType::Time:
            return when(any || value == DbType::Time || value == DbType::DateTime, DbType::Time);
        case RVColumnType::DateTime:
            return when(any || value == DbType::Date || value == DbType::Time || value == DbType::DateTime,
                        any ? DbType::DateTime : value);
        case RVColumnType::Timestamp:
            return when(any || value == DbType::Timestamp, DbType::Timestamp);
        default:
            return DbType::Unknown;
    }
}

}  // namespace

std::vector<int> retrievedColumns(const RVTableBlock& table) {
    std::vector<int> columns;
    for (int column = 1; column <= table.columnCount(); ++column) {
        const RVColumnDef& definition = table.column(column);
        if (!definition.compute && !definition.destroyed && definition.type != RVColumnType::Blob)
            columns.push_back(column);
    }
    return columns;
}

bool matchColumns(RVTableBlock& table, std::span<const int> wanted, DbCursor& cursor) {
    std::vector<DbColumn>& columns = cursor.columns();
    if (columns.size() < wanted.size()) return false;
    for (std::size_t i = 0; i < wanted.size(); ++i) {
        RVColumnDef& definition = table.column(wanted[i]);
        columns[i].fetchAs = formFor(definition, columns[i].isGuess ? DbType::Unknown : columns[i].type);
        if (columns[i].fetchAs == DbType::Unknown) return false;
        if (definition.type == RVColumnType::Decimal) columns[i].scale = definition.length;
        // Databases don't compare binary data reliably.
        if (columns[i].type == DbType::Binary) definition.updateWhereClause = false;
    }
    return true;
}

}  // namespace rowvane
