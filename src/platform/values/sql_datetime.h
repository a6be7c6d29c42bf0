#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/values/datetime.h"

namespace rowvane {

// Dates and times in the ISO form that databases read and write: 2026-03-09 08:05:00, or one of the halves.
// A fraction has three or six digits. None for years that don't have four: they would be read as others.
std::optional<std::string> sqlDateTimeText(const DateTime&);

// Reads the same, with "T" between the halves, without seconds or with a zone at the end, too: then the
// answer is the moment in UTC. None for anything else and for days that there aren't.
std::optional<DateTime> readSqlDateTime(std::string_view text);

}  // namespace rowvane
