#pragma once

#include "platform/database/database.h"

// What people noted about columns in ordinary tables of a database: rowvane_columns, rowvane_edit_styles and
// rowvane_rules. Without these tables they noted nothing. For databases in which a select that fails doesn't
// end the transaction, and whose parameters are "?".
namespace rowvane {

DbColumnNotes readColumnNotes(Database&, std::u16string_view table, std::u16string_view column);
std::optional<DbEditStyle> readEditStyle(Database&, std::u16string_view name);
std::optional<DbRule> readValidationRule(Database&, std::u16string_view name);

}  // namespace rowvane
