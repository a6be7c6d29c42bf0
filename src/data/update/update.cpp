#include "data/update/update.h"

#include <algorithm>

#include "core/error_dialog.h"
#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/editing/accept_text.h"
#include "data/editing/text_value.h"
#include "data/exchange/sharing.h"
#include "data/query/query_mode.h"
#include "data/row_events.h"
#include "data/row_moves.h"
#include "data/transaction.h"
#include "data/update/blob_cells.h"
#include "data/update/update_statements.h"
#include "platform/text/string_table.h"
#include "platform/window/wait_cursor.h"

namespace rowvane {

namespace {

constexpr RVBuffer allBuffers[] = {RVBuffer::Primary, RVBuffer::Delete, RVBuffer::Filter};

struct Counts {
    int inserted = 0, updated = 0, deleted = 0;
};

// Writes the rows of a buffer for which `statementFor` names a statement.
template <typename StatementFor>
bool writeRows(RVUpdateContext& context, RVBuffer buffer, StatementFor statementFor) {
    RVTransaction& transaction = context.table.transaction;
    const RVDataBuffer& rows = context.rows.buffer(buffer);
    const bool writesBlobs = showsBlobs(context.instance);
    context.buffer = transaction.updatedBuffer = buffer;
    // What the database gives a row has to be asked for at once.
    context.insertsTogether =
        context.bindsUnseen && context.identityColumn == 0 && context.timestampColumn == 0 && !writesBlobs;
    // An owner who looks at the statements may change the buffer.
    for (std::size_t i = 0; i < rows.size(); ++i) {
        StatementKind kind = statementFor(*rows[i]);
        if (kind == StatementKind::Select) continue;
        context.row = rows[i];
        context.rowId = rows[i]->id;
        context.index = static_cast<int>(i);
        context.kind = kind;
        transaction.updatedRow = context.index + 1;
        bool written = kind == StatementKind::Delete   ? rvUpdateDeleteRow(context)
                       : kind == StatementKind::Insert ? rvUpdateInsertRow(context)
                                                       : rvUpdateChangedRow(context);
        if (!written) return false;
        if (writesBlobs && kind != StatementKind::Delete) {
            std::u16string statement;
            const auto documents = kind == StatementKind::Insert ? Documents::OfNewRow : Documents::Changed;
            Status blobs =
                rvBlobUpdateRow(context.instance, *context.database, *context.row, documents, statement);
            if (!blobs) {
                context.startStatement(statement);
                context.error = blobs.error();
                return false;
            }
        }
        context.rows.markWritten(*context.row);
    }
    return context.sendWaiting();
}

// Whether a row that is inserted again gets the key that it has here.
bool insertsWholeKey(const RVUpdateContext& context) {
    if (context.table.source.insertMethod.procedure) return true;
    return context.identityColumn == 0 &&
           std::ranges::all_of(context.keys, [&](int column) { return context.table.column(column).update; });
}

bool writeAll(RVUpdateContext& context, Counts& counts) {
    constexpr StatementKind nothing = StatementKind::Select;
    bool deleted = writeRows(context, RVBuffer::Delete, [&](const RVRowRecord& row) {
        if (row.isNew() || row.marks().isUntold) return nothing;
        ++counts.deleted;
        return StatementKind::Delete;
    });
    if (!deleted) return false;

    // A row with another key is deleted and inserted again, unless its key may change in place, or has to.
    const bool inPlace = context.table.source.updateKeyInPlace || !insertsWholeKey(context);
    auto moves = [&](const RVRowRecord& row) {
        return !inPlace && row.isModified() && !row.isNew() && isKeyChanged(context.table, row);
    };
    for (RVBuffer buffer : {RVBuffer::Primary, RVBuffer::Filter}) {
        bool gone = writeRows(context, buffer, [&](const RVRowRecord& row) {
            return moves(row) ? StatementKind::Delete : nothing;
        });
        if (!gone) return false;
    }
    for (RVBuffer buffer : {RVBuffer::Primary, RVBuffer::Filter}) {
        bool written = writeRows(context, buffer, [&](const RVRowRecord& row) {
            if (!row.isModified()) return nothing;
            ++(row.isNew() ? counts.inserted : counts.updated);
            return row.isNew() || moves(row) ? StatementKind::Insert : StatementKind::Update;
        });
        if (!written) return false;
    }
    return true;
}

void rvUpdateFailed(RVUpdateContext& context, bool isHosts) {
    // People read the values, not the placeholders.
    if (context.bindsUnseen && context.hasPlaceholders() && context.isRowThere()) {
        Error reason = context.error;
        context.style = DbManners::Parameters::Literals;
        std::u16string sent = context.text;
        if (!buildStatement(context, context.kind)) context.text = std::move(sent);
        context.error = std::move(reason);
    }
    context.takeBackAnswers();
    for (RVBuffer code : allBuffers)
        for (RVRowRecord* row : context.rows.buffer(code)) context.rows.markNotWritten(*row);
    // What the host did before stays, and is the host's to undo.
    Status undone = isHosts ? context.database->rollbackToSavepoint() : context.database->rollback();
    if (!undone && context.error.text.empty()) context.error = undone.error();
    reportDatabaseError(context.instance, text_id::NoChangesMade, context.error, context.text,
                        rvShowErrorDialog);
}

}  // namespace

bool isKeyChanged(const RVTableBlock& table, const RVRowRecord& row) {
    const RowSet& rows = table.data();
    const RowChanges* changes = rows.changesIfAny(row);
    return changes && std::ranges::any_of(changes->originals, [&](const RowChanges::Original& original) {
               const int column = original.column;
               return table.column(column).key &&
                      !sameValue(rows.value(row, column), rows.value(row, column, CellVersion::Original));
           });
}

namespace {

int update(RVInstance& instance, UpdateFlags flags, TypedText typed) {
    RVTableBlock& table = *instance.table;
    if (!table.source.canUpdate()) {
        rvShowErrorDialog(instance, stringOrNotice(text_id::NoUpdateCapability));
        return updateFailed;
    }
    if (typed == TypedText::Accept && !acceptAllTexts(instance)) return updateFailed;
    if (notifyOwner(instance, RVNotifyCode::UpdateStart) != 0) return updateRefused;

    const RVCursor waiting;
    std::shared_ptr<Database> database = openTransaction(instance);
    if (!database) return updateFailed;
    const bool isHosts = database == table.transaction.bound;
    Counts counts;
    bool done;
    {
        RVUpdateContext context(instance, database);
        auto succeeds = [&](const Status& status) {
            if (!status) context.error = status.error();
            return static_cast<bool>(status);
        };
        done = succeeds(database->openSavepoint()) && writeAll(context, counts) &&
               succeeds(database->releaseSavepoint()) && (isHosts || succeeds(database->commit()));
        if (!done) rvUpdateFailed(context, isHosts);
    }
    RVTransaction& transaction = table.transaction;
    transaction.updatedRow = 0;
    transaction.updatedBuffer = RVBuffer::Primary;

    if (!done) counts = {};
    if (done) forgetBlobChanges(instance);
    if (done && flags == UpdateFlags::Reset) clearOriginalValues(instance);
    notifyOwner(instance, RVNotifyCode::UpdateEnd, {counts.inserted, counts.updated, counts.deleted});
    // Objects may show what is changed, or values that the database gave.
    rowsReplaced(instance);
    return done ? 0 : updateFailed;
}

}  // namespace

int rvUpdateRun(RVInstance& instance, UpdateFlags flags, TypedText typed) {
    RVInstance& owner = rowsOwner(instance);
    return withDataShown(owner, [&] { return update(owner, flags, typed); });
}

}  // namespace rowvane
