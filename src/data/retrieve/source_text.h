#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/rows/table_source.h"
#include "platform/database/sql_dialect.h"

namespace rowvane {

class RVInstance;

// Sets the text of the source. References to arguments, such as ":region", are removed from the text and
// stored separately.
void splitReferences(RVTableSource&, std::u16string_view, SqlDialect);
// Finds the arguments to which the references refer. Returns false if one of them isn't declared.
bool resolveReferences(RVTableSource&);
// Calls splitReferences() and resolveReferences().
bool setSourceText(RVTableSource&, std::u16string_view, SqlDialect);
// Finds the references again. A definition is compiled before its database is known, and can contain quotes
// that aren't quotes for this database. Returns false and changes nothing if one of them isn't declared.
bool findReferences(RVTableSource&, SqlDialect);
// Returns the arguments to which a statement refers. They are strings, or lists of strings after "in (".
std::vector<RVArgument> argumentsIn(std::u16string_view statement, SqlDialect);
// Returns the retrieve statement or procedure call, including the references as they were written.
std::u16string sourceTextWithReferences(const RVTableSource&);
// Returns the select by which a control retrieves its rows. If the control has a connection, a graphic query
// is converted to SQL, including the criteria of the user. Returns nothing for other sources.
std::optional<std::u16string> rvSelectStatement(RVInstance&);

}  // namespace rowvane
