#pragma once

#include "platform/database/database.h"

// Read notes about columns from the tables rowvane_columns, rowvane_edit_styles and rowvane_rules of a
// database. If these tables don't exist, there are no notes. These functions are only for databases in which
// a failed SELECT doesn't end the transaction, and whose parameters are written as "?".
namespace rowvane {

DbColumnNotes readColumnNotes(Database&, std::u16string_view table, std::u16string_view column);
std::optional<DbEditStyle> readEditStyle(Database&, std::u16string_view name);
std::optional<DbRule> readValidationRule(Database&, std::u16string_view name);

}  // namespace rowvane
