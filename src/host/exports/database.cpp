#include "platform/database/database.h"

#include <memory>
#include <mutex>
#include <utility>

#include "core/definition/load_library.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/exchange/sharing.h"
#include "data/report_sources.h"
#include "data/retrieve/retrieve.h"
#include "data/transaction.h"
#include "host/api_frame.h"
#include "host/exports/connections.h"
#include "host/exports/lost_message.h"
#include "host/handles.h"

// Database connections, and how controls use them.

using namespace rowvane;

namespace {

using Connection = std::shared_ptr<Database>;

// A connection that the host program has opened.
struct OpenConnection {
    explicit OpenConnection(Connection connected) : database(std::move(connected)) {}

    Connection database;
    // Locked while another thread cancels a statement. This thread must not be the last one to release the
    // connection, because that changes rows.
    std::mutex canceling;
};

Handles<OpenConnection>& connections() {
    static Handles<OpenConnection> all;
    return all;
}

int32_t endTransaction(RVTransactionHandle transaction, char16_t* error, Status (Database::*end)()) {
    return guarded([=]() -> int32_t {
        Connection connection = findConnection(transaction);
        if (!connection) return RV_ERR_HANDLE;
        Status ended = (*connection.*end)();
        copyError(ended ? u"" : ended.error().text, error);
        return ended ? 0 : RV_ERR_FAILED;
    });
}

bool readsDatabase(const RVInstance& instance) {
    RVTableSource::Kind kind = instance.table->source.kind;
    return kind == RVTableSource::Kind::Retrieve || kind == RVTableSource::Kind::Procedure;
}

template <typename Work>
int32_t withLogin(RVHandle control, Work work) {
    return withRows(control, [&](RVInstance& instance) -> int32_t {
        return readsDatabase(instance) ? work(instance.table->transaction.login) : RV_ERR_HANDLE;
    });
}

}  // namespace

RVTransactionHandle rvTransactionConnect(const RVLogin* login, char16_t* error) {
    return guarded([=]() -> RVTransactionHandle {
        if (!login) return nullptr;
        auto text = [](const char16_t* given) { return std::u16string(textOf(given)); };
        auto connected = connectDatabase({.vendor = text(login->vendor),
                                          .server = text(login->server),
                                          .database = text(login->database),
                                          .logId = text(login->logid),
                                          .logPassword = text(login->logpass),
                                          .userId = text(login->userid),
                                          .databasePassword = text(login->databasepass),
                                          .parameters = text(login->parm)});
        copyError(connected ? u"" : connected.error().text, error);
        if (!connected) return nullptr;
        return connections().enter<RVTransactionHandle>(
            std::make_shared<OpenConnection>(std::move(*connected)));
    });
}

int32_t rvTransactionCommit(RVTransactionHandle transaction, char16_t* error) {
    return endTransaction(transaction, error, &Database::commit);
}

int32_t rvTransactionRollback(RVTransactionHandle transaction, char16_t* error) {
    return endTransaction(transaction, error, &Database::rollback);
}

int32_t rvTransactionExecute(RVTransactionHandle transaction, const char16_t* statement, char16_t* error) {
    return guarded([=]() -> int32_t {
        Connection connection = findConnection(transaction);
        if (!connection) return RV_ERR_HANDLE;
        const Status done = connection->execute(textOf(statement));
        copyError(done ? u"" : done.error().text, error);
        return done ? 0 : RV_ERR_FAILED;
    });
}

int32_t rvTransactionCancel(RVTransactionHandle transaction) {
    return guarded([=]() -> int32_t {
        const auto open = connections().find(transaction);
        if (!open) return RV_ERR_HANDLE;
        const std::lock_guard lock(open->canceling);
        const Connection connection = Database::inUse(open->database);
        if (!connection) return RV_ERR_HANDLE;
        connection->cancel();
        return 0;
    });
}

int32_t rvTransactionFree(RVTransactionHandle transaction) {
    return guarded([=]() -> int32_t {
        const auto open = connections().take(transaction);
        if (!open) return RV_ERR_HANDLE;
        const std::lock_guard lock(open->canceling);
        open->database.reset();
        return 0;
    });
}

std::shared_ptr<Database> findConnection(RVTransactionHandle transaction) {
    const auto open = connections().find(transaction);
    return open ? Database::inUse(open->database) : nullptr;
}

int32_t rvSetTrans(RVHandle control, RVTransactionHandle transaction) {
    return withRows(control, [=](RVInstance& instance) -> int32_t {
        Connection connection = findConnection(transaction);
        if (transaction && !connection) return RV_ERR_HANDLE;
        instance.table->transaction.bound = std::move(connection);
        forAllThatShow(instance, [](RVInstance& member) { sourcesChanged(outermostReport(member)); });
        return 0;
    });
}

int32_t rvResetTrans(RVHandle control) {
    return withRows(control, [](RVInstance& instance) {
        if (!instance.table->transaction.fetching) (void)retrieveRest(instance);
        instance.table->transaction.bound = nullptr;
        if (isRetrieving(instance)) rvRetrieveCloseCursor(instance);
        return 0;
    });
}

int32_t resetTransaction(RVHandle control, RVTransactionHandle transaction) {
    const int isBound = withRows(control, [=](RVInstance& instance) -> int {
        const Connection connection = findConnection(transaction);
        return connection && connection == Database::inUse(instance.table->transaction.bound);
    });
    return isBound > 0 ? rvResetTrans(control) : isBound;
}

int32_t rvDBCancel(RVHandle control) {
    return withRows(control, [](RVInstance& instance) -> int32_t {
        if (!isRetrieving(instance)) return RV_ERR_NOTHING_CURRENT;
        const RVTransaction& transaction = instance.table->transaction;
        const Connection connection = transaction.current ? transaction.current : transaction.bound;
        rvRetrieveCloseCursor(instance);
        return connection && connection->isBusy() ? RV_ERR_BUSY : RV_DONE;
    });
}

int32_t rvGetDBError(RVHandle control, char16_t* text, int32_t length) {
    return askRows(control, [=](RVInstance& instance) {
        const RVTransaction& transaction = instance.table->transaction;
        int32_t copied = copyText(transaction.errorText, text, length);
        return copied < 0 ? copied : transaction.errorCode;
    });
}

int32_t rvGetDBErrorLength(RVHandle control) {
    return askRows(control, [](RVInstance& instance) {
        return static_cast<int32_t>(instance.table->transaction.errorText.size());
    });
}

const char16_t* rvSQLGetSyntax(RVHandle control) {
    return askRows(control, [](RVInstance& instance) {
        const std::u16string& statement = instance.table->transaction.statement;
        return statement.empty() ? nullptr : statement.c_str();
    });
}

int32_t rvSQLSetSyntax(RVHandle control, const char16_t* statement) {
    return withRows(control, [=](RVInstance& instance) -> int32_t {
        if (instance.table->transaction.statement.empty()) return RV_ERR_HANDLE;
        instance.table->transaction.statement = textOf(statement);
        return 0;
    });
}

int32_t rvUpdateSQLGetRow(RVHandle control) {
    return askRows(control, [](RVInstance& instance) -> int32_t {
        int row = instance.table->transaction.updatedRow;
        return row > 0 ? row : RV_ERR_HANDLE;
    });
}

int32_t rvUpdateSQLGetQ(RVHandle control) {
    return askRows(control, [](RVInstance& instance) -> int32_t {
        const RVTransaction& transaction = instance.table->transaction;
        return transaction.updatedRow > 0 ? static_cast<int32_t>(transaction.updatedBuffer) : RV_ERR_HANDLE;
    });
}

const char16_t* rvGetMessageText(RVHandle control) {
    if (!control) return lostMessage().c_str();
    return askControl(control, [](RVInstance& instance) { return instance.messageText.c_str(); });
}

#define CONNECTION_TEXT(name, member)                                                                        \
    int32_t rvGetDB##name(RVHandle control, char16_t* text, int32_t length) {                                \
        return withLogin(control, [=](DbLogin& login) { return copyText(login.member, text, length); });     \
    }                                                                                                        \
    int32_t rvGetDB##name##Length(RVHandle control) {                                                        \
        return withLogin(control, [](DbLogin& login) { return static_cast<int32_t>(login.member.size()); }); \
    }                                                                                                        \
    int32_t rvSetDB##name(RVHandle control, const char16_t* text) {                                          \
        return withLogin(control, [=](DbLogin& login) { return login.member = textOf(text), 0; });           \
    }
CONNECTION_TEXT(vendor, vendor)
CONNECTION_TEXT(logid, logId)
CONNECTION_TEXT(logpass, logPassword)
CONNECTION_TEXT(server, server)
CONNECTION_TEXT(database, database)
CONNECTION_TEXT(userid, userId)
CONNECTION_TEXT(databasepass, databasePassword)
CONNECTION_TEXT(parm, parameters)
