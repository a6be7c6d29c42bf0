#include <memory>
#include <vector>

#include "core/definition/load_library.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/transaction.h"
#include "platform/database/sql_text.h"
#include "platform/text/text.h"
#include "saveas/column_writer.h"
#include "saveas/formats.h"

namespace rowvane {

namespace {

ColumnWriter::Column describe(const RVColumnDef& column, int number) {
    using Kind = ColumnWriter::Kind;
    std::u16string name = savedHeading(column, number);
    switch (column.type) {
        case RVColumnType::DateTime:
            return {name, 0, Kind::DateTime};
        case RVColumnType::Date:
            return {name, 0, Kind::Date};
        case RVColumnType::Time:
            return {name, 0, Kind::Time};
        case RVColumnType::Decimal:
            return {name, column.length, Kind::Decimal};
        case RVColumnType::Long:
        case RVColumnType::ULong:
            return {name, 0, Kind::Decimal};
        case RVColumnType::Number:
        case RVColumnType::Real:
            return {name, 0, Kind::Number};
        default:
            return {name, column.length, Kind::Text, column.binaryHex};
    }
}

// Adds the columns to the writer and returns their numbers. Some formats omit binary columns. The others
// return an error for them, except for large values, which remain empty.
Result<std::vector<int>> addColumns(ColumnWriter& writer, const RVTableBlock& table,
                                    const SaveFormat& format) {
    std::vector<int> numbers;
    for (int number = 1; number <= table.columnCount(); ++number) {
        const RVColumnDef& column = table.column(number);
        if (column.destroyed) continue;
        bool isBinary = column.type == RVColumnType::Timestamp || column.type == RVColumnType::Blob;
        if (format.omitsBinaryColumns && (isBinary || column.type == RVColumnType::LargeValue)) continue;
        if (isBinary || column.type == RVColumnType::None)
            return Error{-1, u"The format doesn't support the column \"" + column.name + u"\"."};
        if (Status status = writer.addColumn(describe(column, number)); !status) return status.error();
        numbers.push_back(number);
    }
    if (numbers.empty()) return Error{-1, u"The report has no columns that can be saved."};
    return numbers;
}

// Returns the database from which the rows were retrieved. Nested reports and reports that share their rows
// don't have a connection of their own.
std::shared_ptr<Database> databaseOf(RVInstance& instance) {
    RVInstance& nearest = connectedControl(instance);
    const RVInstance& connected =
        hasTransaction(nearest) ? nearest : connectedControl(outermostReport(instance));
    const RVTransaction& transaction = connected.table->transaction;
    return transaction.bound ? transaction.bound : transaction.current;
}

}  // namespace

std::u16string savedHeading(const RVColumnDef& column, int number) {
    const std::u16string& name = column.databaseAlias.empty() ? column.databaseName : column.databaseAlias;
    if (name.empty()) return u"col_" + fromUtf8(std::to_string(number));
    return shrSqlSplitStoredName(name).column;
}

Status saveColumns(RVInstance& instance, const SaveJob& job) {
    const RVTableBlock& table = *instance.table;
    const std::shared_ptr<Database> database = databaseOf(instance);
    const std::unique_ptr<ColumnWriter> writer = job.format.makeWriter();
    if (Status status = writer->open(toUtf8(job.fileName), {job.headings, job.encoding, database.get()});
        !status)
        return status;
    const Result<std::vector<int>> columns = addColumns(*writer, table, job.format);
    if (!columns) return columns.error();
    const RowSet& rows = table.data();  // in query mode, other rows are shown
    const Status status = writer->writeRows(rows.primary.size(), [&](std::size_t row, std::size_t column) {
        return rows.value(*rows.primary[row], (*columns)[column]);
    });
    return status ? writer->close() : status;
}

}  // namespace rowvane
