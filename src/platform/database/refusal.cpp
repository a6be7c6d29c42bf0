#include "platform/database/refusal.h"

namespace rowvane {

bool isRefusal(const Error& error, StatementStep step) {
    constexpr int sqliteError = -1001, sqliteAuthorization = -1023;  // see connectSqlite
    const bool isOfSqlite = error.code == sqliteError || error.code == sqliteAuthorization;
    return isOfSqlite ? step == StatementStep::Prepare : error.text.starts_with(u"[42");
}

}  // namespace rowvane
