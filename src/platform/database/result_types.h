#pragma once

#include <string_view>
#include <vector>

namespace rowvane {

class Database;
class DbCursor;
struct DbColumn;

// Returns the columns of a select that was described, with the types of all expressions. SQLite only reports
// the declared types of columns in tables. The type of an expression follows from its text: "sum(pay)" is a
// number, and "max(day)" is a date if `day` is one. If the text doesn't show the type, the first row does.
//
// SQLite can store any value in any column, so later rows can contain values of other types.
std::vector<DbColumn> completeTypes(DbCursor&, std::u16string_view select, Database&);

}  // namespace rowvane
