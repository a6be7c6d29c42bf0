#pragma once

#include <string>

namespace rowvane {

// The data for a connection, from a definition or a host program.
struct DbLogin {
    std::u16string vendor;  // "SQLite" or empty, "ODBC", or the beginning of the name of an ODBC driver
    std::u16string server, database;
    std::u16string logId, logPassword;
    std::u16string userId, databasePassword;
    std::u16string parameters;
};

}  // namespace rowvane
