#pragma once

#include "platform/database/database.h"

namespace rowvane {

// Opens the file that the login names as its database. Errors carry -1000 less the code of SQLite.
Result<std::unique_ptr<Database>> connectSqlite(const DbLogin&, ConnectFor);

}  // namespace rowvane
