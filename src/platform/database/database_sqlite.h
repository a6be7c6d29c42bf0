#pragma once

#include "platform/database/database.h"

namespace rowvane {

// Opens the file that the login specifies as its database. Error codes are -1000 minus the code of SQLite.
Result<std::unique_ptr<Database>> connectSqlite(const DbLogin&, ConnectFor);

}  // namespace rowvane
