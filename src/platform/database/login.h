#pragma once

#include <string>

namespace rowvane {

// What a definition or host knows about a connection.
struct DbLogin {
    std::u16string vendor;  // "SQLite" or empty, "ODBC", or how the name of an ODBC driver begins
    std::u16string server, database;
    std::u16string logId, logPassword;
    std::u16string userId, databasePassword;
    std::u16string parameters;
};

}  // namespace rowvane
