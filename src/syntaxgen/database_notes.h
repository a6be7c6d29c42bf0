#pragma once

#include <set>
#include <string>
#include <string_view>

#include "core/rows/table_source.h"
#include "platform/database/database.h"
#include "syntaxgen/definition_writer.h"

namespace rowvane {

// Applies the notes that users have stored in the database for a column, see README.md. If criteria are
// edited, only the list of values matters.
//
// Returns the columns whose notes were ignored, such as "column 'city'", because their attributes contain
// more than constant values.
std::set<std::u16string> followNotes(Database&, const DbColumn&, bool isQuery, RVColumnDef&, ResultColumn&);

// Converts a rule such as "@pay > 0" to an expression that reads the typed text, depending on the type of the
// column: " real(gettext())  > 0".
std::u16string withTypedValue(std::u16string_view rule, RVColumnType);

}  // namespace rowvane
