#pragma once

#include <cstdint>

#include "platform/result.h"

namespace rowvane {

enum class StatementStep : std::uint8_t { Prepare, Run };

// Returns true if the database rejects a statement because a table, a column or a permission is missing.
// Other errors may be temporary. SQLite reports such an error when the statement is prepared, and servers
// report an SQLSTATE of class 42.
bool isRefusal(const Error&, StatementStep);

}  // namespace rowvane
