#pragma once

#include <cstdint>

#include "platform/result.h"

namespace rowvane {

enum class StatementStep : std::uint8_t { Prepare, Run };

// Whether the database refuses a statement as such, since a table, a column or a right is missing. Other
// errors may have gone the next time. SQLite says so when the statement is prepared, servers by a state of
// class 42.
bool isRefusal(const Error&, StatementStep);

}  // namespace rowvane
