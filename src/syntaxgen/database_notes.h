#pragma once

#include <set>
#include <string>
#include <string_view>

#include "core/rows/table_source.h"
#include "platform/database/database.h"
#include "syntaxgen/definition_writer.h"

namespace rowvane {

// Lets a generated column look and behave as people noted in the database for the column behind a result.
// While criteria are typed nothing but its list of values matters. Answers whose attributes hold more than
// values and are left out, as "column 'city'".
std::set<std::u16string> followNotes(Database&, const DbColumn&, bool isQuery, RVColumnDef&, ResultColumn&);

// "@pay > 0" as an expression over what is typed into a column of this type: " real(gettext())  > 0".
std::u16string withTypedValue(std::u16string_view rule, RVColumnType);

}  // namespace rowvane
