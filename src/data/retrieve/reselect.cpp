#include "core/instance.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/exchange/sharing.h"
#include "data/query/query_mode.h"
#include "data/retrieve/result_columns.h"
#include "data/row_events.h"
#include "data/transaction.h"
#include "data/update/update.h"
#include "data/update/update_context.h"
#include "platform/text/string_table.h"

namespace rowvane {

namespace {

std::vector<int> selectedColumns(const RVUpdateContext& context) {
    std::vector<int> columns;
    for (int column = 1; column <= context.table.columnCount(); ++column) {
        const RVColumnDef& definition = context.table.column(column);
        bool isRead = definition.update || definition.type == RVColumnType::Timestamp;
        if (isRead && !context.names[static_cast<std::size_t>(column) - 1].empty()) columns.push_back(column);
    }
    return columns;
}

bool rvReselectBuildSelect(RVUpdateContext& context, const std::vector<int>& columns) {
    std::u16string& text = context.text;
    context.startStatement(u"SELECT ");
    for (int column : columns) {
        if (column != columns.front()) text += u", ";
        text += context.names[static_cast<std::size_t>(column) - 1];
    }
    text += u" FROM ";
    text += context.updateTable;
    text += u" WHERE ";
    for (int column : context.keys) {
        if (column != context.keys.front()) text += u" AND ";
        if (!rvUpdateWriteComparison(context, column, CellVersion::Original)) return false;
    }
    return true;
}

void showOwner(RVUpdateContext& context) {
    std::u16string& shown = context.table.transaction.statement;
    shown = context.text;
    notifyOwner(context.instance, RVNotifyCode::SqlPreview,
                {2, StatementKind::Select, context.text, 0, context.index + 1});
    context.text = std::exchange(shown, {});
}

void rvReselectApplyRow(RVUpdateContext& context, const std::vector<int>& columns,
                        std::span<const CellValue> values) {
    RVRowRecord& row = *context.row;
    context.rows.markWritten(row);
    context.rows.markAsRetrieved(row);
    for (std::size_t i = 0; i < columns.size(); ++i) {
        context.rows.storeValue(row, columns[i], values[i]);
        context.rows.countChange(row);
    }
    for (int column : columns) itemChanged(context.instance, context.index, column);
}

int reselect(RVInstance& instance, int number) {
    constexpr int failure = -1;
    RVTableBlock& table = *instance.table;
    const RVDataBuffer& rows = table.data().primary;
    if (table.source.kind != RVTableSource::Kind::Retrieve || table.source.updateTable.empty() ||
        number < 1 || static_cast<std::size_t>(number) > rows.size())
        return failure;
    std::shared_ptr<Database> database = openTransaction(instance);
    if (!database) return failure;

    const FetchMark mark(instance);  // the columns stay as they are
    RVUpdateContext context(instance, database);
    context.style = DbManners::Parameters::Literals;
    context.index = number - 1;
    context.row = rows[static_cast<std::size_t>(number) - 1];
    context.rowId = context.row->id;
    const std::vector<int> columns = selectedColumns(context);

    std::unique_ptr<DbCursor> cursor;
    auto fail = [&](const Error& error, int message = text_id::SelectError) {
        if (cursor) cursor->close();
        reportDatabaseError(instance, message, error, context.text);
        return failure;
    };
    if (context.keys.empty() || columns.empty()) return fail(noKeyError());
    if (!rvReselectBuildSelect(context, columns)) return fail(context.error);
    showOwner(context);

    cursor = database->openCursor();
    if (Status status = cursor->prepare(context.text); !status) return fail(status.error());
    if (Status status = cursor->describe(); !status) return fail(status.error());
    if (!matchColumns(table, columns, *cursor)) return fail({-1, {}}, text_id::SelectColumnsDiffer);
    if (auto executed = cursor->execute(); !executed) return fail(executed.error());
    auto fetched = cursor->fetch();
    if (!fetched) return fail(fetched.error());
    if (*fetched == DbCursor::Fetched::End || !context.isRowThere())
        return fail({-3, stringOrNotice(text_id::RowChangedBeforeReselect)});
    rvReselectApplyRow(context, columns, cursor->row());
    return 1;
}

}  // namespace

int reselectRow(RVInstance& instance, int number) {
    RVInstance& owner = rowsOwner(instance);
    return withDataShown(owner, [&] { return reselect(owner, number); });
}

}  // namespace rowvane
