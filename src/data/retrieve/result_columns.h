#pragma once

#include <span>
#include <vector>

#include "core/rows/table_source.h"
#include "platform/database/database.h"

namespace rowvane {

class RVTableBlock;

// The columns of the data source that come with the rows of its statement, in order: all but computed ones
// and large values.
std::vector<int> retrievedColumns(const RVTableBlock&);

// What the statement of the data source selects: the same, until columns of a running report come or go. Then
// 0 stands for one that is gone. To be noted before that happens.
std::vector<int> selectedColumns(const RVTableBlock&);
void noteSelectedColumns(RVTableBlock&);
// Leaves those out that came later and for which there is no result.
void leaveOutAddedColumns(const RVTableBlock&, std::vector<int>& columns, std::size_t results);

// Puts the columns where their results are, and 0 where a result has none. A statement may select more than
// the table has, as after a column was taken out of a definition. With "*" the results may also stand in
// another order, since the database was made anew. Without names that fit, places count.
void findOwnResults(const RVTableBlock&, std::vector<int>& columns, std::span<const DbColumn> results);

// Gives a table without columns those of a result, named after what it selects; with the names of its tables
// where it joins some.
Status takeColumns(RVTableBlock&, std::span<const DbColumn>, const Database&, bool namesTables);

// The table that a select reads, as it stands there: so rows are written where they come from, whatever the
// connection is set to. Empty when it reads several.
std::u16string selectedTable(std::u16string_view select, std::span<const DbColumn>, const Database&);

// Asks for the columns of a result in the forms in which the columns of the data source hold them; 0 stands
// for one that isn't wanted. False when there are too few, or one doesn't fit.
bool matchColumns(RVTableBlock&, std::span<const int> columns, DbCursor&);
// Why it was false, for people.
std::u16string whatDiffers(const RVTableBlock&, std::span<const int> columns,
                           std::span<const DbColumn> results);

}  // namespace rowvane
