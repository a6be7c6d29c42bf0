#include "data/transaction.h"

#include <utility>

#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/library_call.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/exchange/sharing.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "platform/window/user_interface.h"

namespace rowvane {

namespace {

// Returns whether the login data is sufficient to try it. The driver decides what else it needs: some servers
// need no further data.
bool isGiven(const DbLogin& login) {
    const bool isServer = !login.vendor.empty() && !equalCaseBlind(login.vendor, u"SQLite");
    return isServer || !login.database.empty() || !login.server.empty();
}

bool hasConnection(const RVInstance& instance) {
    const RVTransaction& transaction = instance.table->transaction;
    return transaction.bound || transaction.current || isGiven(transaction.login);
}

}  // namespace

TransactionMark::TransactionMark(RVInstance& instance, bool RVTransaction::*mark)
    : instance_(instance), mark_(mark), before_(std::exchange(instance.table->transaction.*mark, true)) {}

TransactionMark::~TransactionMark() {
    instance_.table->transaction.*mark_ = before_;
}

ShownStatement::ShownStatement(RVInstance& instance, std::u16string_view text)
    : instance_(instance),
      before_(std::exchange(instance.table->transaction.statement, std::u16string(text))) {}

ShownStatement::~ShownStatement() {
    instance_.table->transaction.statement = std::move(before_);
}

const std::u16string& ShownStatement::text() const {
    return instance_.table->transaction.statement;
}

void showMessage(RVInstance& instance, std::u16string_view text) {
    showMessageWithCaption(
        instance, text,
        instance.messageTitle.empty() ? stringOrNotice(text_id::RowvaneError) : instance.messageTitle);
}

void showMessageWithCaption(RVInstance& instance, std::u16string_view text, std::u16string_view caption) {
    instance.messageText = text;
    if (instance.noUserPrompt) return;
    MessageBox box;
    box.owner = WindowHandle(instance.window);
    box.text = text;
    box.caption = caption;
    box.style = MessageBox::taskModal | MessageBox::exclamation;
    showMessageBox(box);
    throwIfDestroyed(instance);
}

bool reportDatabaseError(RVInstance& instance, int message, const Error& reason,
                         std::u16string_view statement, ShowError show) {
    return tellDatabaseError(instance, reason.code,
                             rvMessageFormat(message, {reason.text, statement}).value_or(u""), statement,
                             show);
}

bool tellDatabaseError(RVInstance& instance, int code, std::u16string text, std::u16string_view statement,
                       ShowError show) {
    RVTransaction& transaction = instance.table->transaction;
    transaction.errorCode = code;
    transaction.errorText = text;
    const ShownStatement shown(instance, statement);
    const std::int32_t answer =
        notifyHost(instance, RVNotifyCode::DatabaseError,
                   {code, text, statement, transaction.updatedBuffer, transaction.updatedRow});
    if (answer == 0) show(instance, text);
    return false;
}

bool isConnectionFree(RVInstance& instance) {
    RVTransaction& transaction = instance.table->transaction;
    transaction.bound = Database::inUse(std::move(transaction.bound));
    const auto isBusy = [](const std::shared_ptr<Database>& database) {
        return database && database->isBusy();
    };
    // A running retrieve keeps its connection, even if the host program has set another one since.
    const bool usesCurrent = transaction.fetching || !transaction.bound;
    if (!isBusy(transaction.bound) && !(usesCurrent && isBusy(transaction.current))) return true;
    const Error busy = Database::busyError();
    return tellDatabaseError(instance, busy.code, busy.text);
}

RVInstance& connectedControl(RVInstance& instance) {
    return hasConnection(instance) ? instance : rowsOwner(instance);
}

std::shared_ptr<Database> openTransaction(RVInstance& instance) {
    RVTransaction& transaction = instance.table->transaction;
    if (!isConnectionFree(instance)) return nullptr;
    // A paused retrieve already has a connection.
    if (!transaction.bound && transaction.current) return transaction.current;
    if (!transaction.bound && isGiven(transaction.login)) {
        auto connected = connectDatabase(transaction.login);
        if (!connected) {
            reportDatabaseError(instance, text_id::CannotConnect, connected.error());
            return nullptr;
        }
        return std::move(*connected);
    }
    // The event handler can set a connection now.
    if (!transaction.bound) notifyHost(instance, RVNotifyCode::TransactionNeeded);
    if (!transaction.bound) reportDatabaseError(instance, text_id::TransactionMissing);
    return transaction.bound;
}

Result<std::shared_ptr<Database>> documentConnection(RVInstance& instance, std::optional<ConnectFor> whom) {
    RVTransaction& transaction = rowsOwner(instance).table->transaction;
    const std::size_t source = rowsOwner(instance).table->data().whereLeft();
    const std::shared_ptr<Database> none;
    if (source == 0) return none;
    transaction.bound = Database::inUse(std::move(transaction.bound));
    for (const auto& known : {transaction.bound, transaction.current, transaction.forDocuments}) {
        if (!known || known->target != source) continue;
        return known->isBusy() ? Result<std::shared_ptr<Database>>(Database::busyError()) : known;
    }
    if (!whom || transaction.forDocuments || !isGiven(transaction.login)) return none;
    auto connected = connectDatabase(transaction.login, *whom);
    if (!connected) return connected.error();
    transaction.forDocuments = std::move(*connected);
    return transaction.forDocuments->target == source ? transaction.forDocuments : none;
}

bool hasTransaction(const RVInstance& instance) {
    return hasConnection(instance) || hasConnection(rowsOwner(instance));
}

SqlDialect sqlDialect(const RVInstance& instance) {
    // A report inside another one uses the connection of that one.
    for (const RVInstance* control = &instance; control; control = control->parent) {
        if (!control->table) continue;
        const RVTransaction& transaction = rowsOwner(*control).table->transaction;
        const auto& database = transaction.current ? transaction.current : transaction.bound;
        if (database) return database->features.dialect;
    }
    return standardSql;
}

bool isRetrieving(const RVInstance& instance) {
    const RVTransaction& transaction = rowsOwner(instance).table->transaction;
    return transaction.fetching || transaction.moreRows;
}

void closeTransaction(RVInstance& instance) {
    RVTransaction& transaction = instance.table->transaction;
    transaction.closeCursor();
    transaction.current.reset();
}

bool commitTransaction(RVInstance& instance, ShowError show) {
    const std::shared_ptr<Database> database = rowsOwner(instance).table->transaction.bound;
    const Status committed = database ? database->commit() : ok();
    if (committed) return true;
    (void)database->rollback();
    return reportDatabaseError(instance, text_id::NoChangesMade, committed.error(), {}, show);
}

Status rollbackTransaction(RVInstance& instance) {
    const std::shared_ptr<Database> database = rowsOwner(instance).table->transaction.bound;
    return database ? database->rollback() : ok();
}

DbType databaseType(RVColumnType type) {
    switch (type) {
        case RVColumnType::Number:
            return DbType::Double;
        case RVColumnType::DateTime:
            return DbType::DateTime;
        case RVColumnType::Date:
            return DbType::Date;
        case RVColumnType::Time:
            return DbType::Time;
        case RVColumnType::Timestamp:
            return DbType::Timestamp;
        case RVColumnType::Decimal:
            return DbType::Decimal;
        case RVColumnType::Real:
            return DbType::Real;
        case RVColumnType::Long:
            return DbType::Long;
        case RVColumnType::ULong:
            return DbType::ULong;
        default:
            return DbType::Text;
    }
}

}  // namespace rowvane
