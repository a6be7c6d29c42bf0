#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/values/datetime.h"

namespace rowvane {

// Returns a date, a time or both in the ISO form that databases read and write: 2026-03-09 08:05:00. A
// fraction has three or six digits. Returns nullopt if the year doesn't have four digits, because a database
// would misread it.
std::optional<std::string> sqlDateTimeText(const DateTime&);

// Reads this form. Also accepts "T" between date and time, a time without seconds, and a time zone at the
// end, which converts the result to UTC. Returns nullopt for any other text and for invalid dates.
std::optional<DateTime> readSqlDateTime(std::string_view text);

}  // namespace rowvane
