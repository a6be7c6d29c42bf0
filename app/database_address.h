#pragma once

#include <string>

// The parsed value of --database: the name of a file, "vendor://user@server:port/database?setting=value",
// where all parts except the vendor are optional, or "odbc:" and an ODBC connection string.
struct DatabaseAddress {
    std::u16string vendor, server, database, user, settings;

    bool isFile() const { return vendor.empty(); }
};

// Throws a std::runtime_error if the address contains a password, since other users of the computer can see
// the command line.
DatabaseAddress readDatabaseAddress(const std::string& text);
