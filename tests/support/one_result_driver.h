#pragma once

#include <gtest/gtest.h>

#include <map>
#include <set>

#include "platform/database/odbc_connection.h"

namespace rowvane {

// While an object exists, all ODBC drivers behave like those that can't execute other statements while rows
// of a result are pending, and that discard these rows at the end of a transaction. A test that tries it
// nevertheless fails.
class OneResultDriver {
 public:
    OneResultDriver() {
        self_ = this;
        library_.SQLAllocHandle = [](SQLSMALLINT kind, SQLHANDLE parent, SQLHANDLE* handle) {
            const SQLRETURN code = self_->real_.SQLAllocHandle(kind, parent, handle);
            if (kind == SQL_HANDLE_STMT) self_->connections_[*handle] = parent;
            return code;
        };
        library_.SQLFreeHandle = [](SQLSMALLINT kind, SQLHANDLE handle) {
            self_->end(handle);
            return self_->real_.SQLFreeHandle(kind, handle);
        };
        library_.SQLFreeStmt = [](SQLHSTMT statement, SQLUSMALLINT what) {
            self_->end(statement);
            return self_->real_.SQLFreeStmt(statement, what);
        };
        library_.SQLGetInfoW = [](SQLHDBC connection, SQLUSMALLINT what, SQLPOINTER value, SQLSMALLINT size,
                                  SQLSMALLINT* length) {
            const SQLRETURN code = self_->real_.SQLGetInfoW(connection, what, value, size, length);
            if (what == SQL_MAX_CONCURRENT_ACTIVITIES) *static_cast<SQLUSMALLINT*>(value) = 1;
            if (what == SQL_CURSOR_COMMIT_BEHAVIOR) *static_cast<SQLUSMALLINT*>(value) = SQL_CB_CLOSE;
            return code;
        };
        library_.SQLPrepareW = [](SQLHSTMT statement, SQLWCHAR* text, SQLINTEGER length) {
            if (self_->isBusy(self_->connections_[statement])) return refuse();
            return self_->real_.SQLPrepareW(statement, text, length);
        };
        library_.SQLExecDirectW = [](SQLHSTMT statement, SQLWCHAR* text, SQLINTEGER length) {
            return self_->begin(statement, self_->real_.SQLExecDirectW, text, length);
        };
        library_.SQLExecute = [](SQLHSTMT statement) {
            return self_->begin(statement, self_->real_.SQLExecute);
        };
        library_.SQLFetch = [](SQLHSTMT statement) {
            if (self_->forgotten_.contains(statement)) return refuse();
            const SQLRETURN code = self_->real_.SQLFetch(statement);
            if (code == SQL_NO_DATA) self_->end(statement);
            return code;
        };
        library_.SQLEndTran = [](SQLSMALLINT kind, SQLHANDLE connection, SQLSMALLINT how) {
            if (const auto open = self_->open_.extract(connection)) self_->forgotten_.insert(open.mapped());
            return self_->real_.SQLEndTran(kind, connection, how);
        };
        library_.SQLSetConnectAttr = [](SQLHDBC connection, SQLINTEGER what, SQLPOINTER value,
                                        SQLINTEGER size) {
            if (self_->isBusy(connection)) return refuse();
            return self_->real_.SQLSetConnectAttr(connection, what, value, size);
        };
    }
    ~OneResultDriver() { library_ = real_; }
    OneResultDriver(const OneResultDriver&) = delete;
    OneResultDriver& operator=(const OneResultDriver&) = delete;

 private:
    static SQLRETURN refuse() {
        ADD_FAILURE() << "The connection is busy with the rows of another statement.";
        return SQL_ERROR;
    }
    bool isBusy(SQLHDBC connection) const { return open_.contains(connection); }
    template <typename Function, typename... Arguments>
    SQLRETURN begin(SQLHSTMT statement, Function execute, Arguments... arguments) {
        end(statement);
        if (isBusy(connections_[statement])) return refuse();
        const SQLRETURN code = execute(statement, arguments...);
        SQLSMALLINT columns = 0;
        if (SQL_SUCCEEDED(code)) real_.SQLNumResultCols(statement, &columns);
        if (columns > 0) open_[connections_[statement]] = statement;
        return code;
    }
    void end(SQLHSTMT statement) {
        forgotten_.erase(statement);
        std::erase_if(open_, [&](const auto& entry) { return entry.second == statement; });
    }

    static inline OneResultDriver* self_ = nullptr;
    OdbcLibrary& library_ = const_cast<OdbcLibrary&>(**OdbcLibrary::load());
    const OdbcLibrary real_ = library_;
    std::map<SQLHSTMT, SQLHDBC> connections_;
    std::map<SQLHDBC, SQLHSTMT> open_;
    std::set<SQLHSTMT> forgotten_;
};

}  // namespace rowvane
