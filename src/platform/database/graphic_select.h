#pragma once

#include <string>
#include <string_view>

#include "platform/result.h"

namespace rowvane {

class Database;

// Returns true if a retrieve statement is a graphic query, not SQL.
bool isGraphicSelect(std::u16string_view text);

// Converts a graphic query to SQL. It has these clauses, whose values are quoted and escaped as in
// definitions:
//
//     QFSELECT( DISTINCT TABLE(NAME="") COLUMN(NAME="") COMPUTE(NAME="") JOIN(LEFT="" OP="" RIGHT="")
//               WHERE(EXP1="" OP="" EXP2="" LOGIC="" NEST=(QFSELECT(…))) GROUP(NAME="") HAVING(as WHERE) )
//     UNION QFSELECT(…) ORDER(NAME="" ASC=yes) ARG(…)
//
// The parts of a condition are concatenated, so they may contain single parentheses. References to arguments
// are kept. The database determines which names need quotes.
Result<std::u16string> shrQFSelectToSql(std::u16string_view query, const Database& database);

}  // namespace rowvane
