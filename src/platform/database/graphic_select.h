#pragma once

#include <string>
#include <string_view>

#include "platform/result.h"

namespace rowvane {

class Database;

// Whether a retrieve text is a graphic query and not SQL.
bool isGraphicSelect(std::u16string_view text);

// Turns a graphic query into SQL. Its clauses, every value in quotes with the escapes of the definition
// syntax:
//   QFSELECT( DISTINCT TABLE(NAME="") COLUMN(NAME="") COMPUTE(NAME="") JOIN(LEFT="" OP="" RIGHT="")
//             WHERE(EXP1="" OP="" EXP2="" LOGIC="" NEST=(QFSELECT(…))) GROUP(NAME="") HAVING(as WHERE) )
//   UNION QFSELECT(…) ORDER(NAME="" ASC=yes) ARG(…)
// The pieces of a condition may hold single parentheses and are only strung together. Arguments keep their
// places. The database tells which names need quotes.
Result<std::u16string> shrQFSelectToSql(std::u16string_view query, const Database& database);

}  // namespace rowvane
