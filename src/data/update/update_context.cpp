#include "data/update/update_context.h"

#include <algorithm>
#include <utility>

#include "core/instance.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/transaction.h"
#include "platform/text/text.h"

namespace rowvane {

RVUpdateContext::RVUpdateContext(RVInstance& instance, std::shared_ptr<Database> connection)
    : instance(instance),
      table(*instance.table),
      rows(table.data()),
      database(std::move(connection)),
      updateTable(database->quotedName(table.source.updateTable)),
      onlyProcedures(table.source.updateTable.empty() ||
                     equalCaseBlind(table.source.updateTable, u"Stored Procedure")),
      columns(table, *database),
      statement(table, columns, *database,
                ownerWants(instance, RVNotifyCode::SqlPreview) ? UpdateStatement::Seen::Yes
                                                               : UpdateStatement::Seen::No),
      generation_(rows.generation()) {}

void RVUpdateContext::moveTo(RVBuffer buffer, int index, StatementKind kind) {
    RVRowRecord* row = rows.buffer(buffer)[static_cast<std::size_t>(index)];
    at = {row, row->id, buffer, index, kind};
}

bool RVUpdateContext::findRow() {
    const RVDataBuffer& all = rows.buffer(at.buffer);
    const auto isMeant = [&](std::size_t place) {
        return place < all.size() && all[place] == at.row && at.row->id == at.id;
    };
    if (rows.generation() != generation_) return false;
    if (isMeant(static_cast<std::size_t>(at.index))) return true;
    at.index = static_cast<int>(std::ranges::find(all, at.row) - all.begin());
    return isMeant(static_cast<std::size_t>(at.index));
}

Sent rvUpdateShowOwner(RVUpdateContext& context) {
    RVInstance& instance = context.instance;
    UpdateStatement& statement = context.statement;
    if (!ownerWants(instance, RVNotifyCode::SqlPreview)) return Sent::Done;
    const ShownStatement shown(instance, statement.text);
    const RowToWrite& at = context.at;
    const std::int32_t answer = notifyOwner(instance, RVNotifyCode::SqlPreview,
                                            {3, at.kind, statement.text, at.buffer, at.index + 1});
    if (shown.text() != statement.text) statement.hasCondition = true;  // the owner's own business
    statement.text = shown.text();
    if (answer == 1) {
        statement.error = {-1, {}};
        return Sent::Failed;
    }
    if (!context.findRow()) {
        statement.error = {-3, u"The row was moved or removed while it was written."};
        return Sent::Failed;
    }
    return answer == 2 ? Sent::Skipped : Sent::Done;
}

Sent rvUpdateExecute(RVUpdateContext& context, std::int64_t& touched) {
    if (Sent shown = rvUpdateShowOwner(context); shown != Sent::Done) return shown;
    if (!context.statement.hasCondition) {
        context.statement.error = noKeyError();
        return Sent::Failed;
    }
    return context.statement.send(context.at, touched) ? Sent::Done : Sent::Failed;
}

}  // namespace rowvane
