#pragma once

#include <string>

// Where --database leads: a file, "vendor://user@server:port/database?setting=value", where all but the
// vendor may be missing, or "odbc:" and a connection text of ODBC.
struct DatabaseAddress {
    std::u16string vendor, server, database, user, settings;

    bool isFile() const { return vendor.empty(); }
};

// Throws a std::runtime_error where a password stands in it, which everybody on the machine could read.
DatabaseAddress readDatabaseAddress(const std::string& text);
