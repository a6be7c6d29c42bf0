#pragma once

#include <span>
#include <vector>

#include "core/rows/table_source.h"
#include "platform/database/database.h"

namespace rowvane {

class RVTableBlock;

// Returns the columns of the data source that its statement selects, in their order: all except computed ones
// and documents.
std::vector<int> retrievedColumns(const RVTableBlock&);

// Returns the column for each result of the statement. These are the retrievedColumns() until columns of a
// running report are added or deleted. A deleted column is then 0. Call noteSelectedColumns() before such a
// change.
std::vector<int> selectedColumns(const RVTableBlock&);
void noteSelectedColumns(RVTableBlock&);
// Removes columns that were added to the running report, as long as there are more columns than results.
void leaveOutAddedColumns(const RVTableBlock&, std::vector<int>& columns, std::size_t results);

// Assigns the results to their columns: `columns` then has one element for each result, which is 0 if the
// result has no column. A statement can select more columns than the table has, for example because one was
// removed from the definition. With "SELECT *", the order of the results can also have changed in the
// database. If the names don't fit, `columns` stays as it is.
void findOwnResults(const RVTableBlock&, std::vector<int>& columns, std::span<const DbColumn> results,
                    SqlDialect);

// Adds a column for each result to a table without columns. The columns get the names of the results. With
// `namesTables`, the names of their tables precede them.
Status takeColumns(RVTableBlock&, std::span<const DbColumn>, const Database&, bool namesTables);

// Returns the table that a select reads, as it is written there, including its owner. So updates write to the
// same table, whatever the default schema of the connection is. Returns an empty string if the select reads
// several tables.
std::u16string selectedTable(std::u16string_view select, std::span<const DbColumn>, const Database&);

// Requests each result in the type of its column. A column of 0 stands for a result that isn't needed.
// Returns false if there are too few results, or if the type of one doesn't fit.
bool matchColumns(RVTableBlock&, std::span<const int> columns, DbCursor&);
// Returns all columns of the table, with the types that the cursor has found for them. Returns nothing if no
// type changes, or if other controls share the rows.
std::vector<RVColumnDef> fittingColumns(const RVTableBlock&, std::span<const int> columns,
                                        std::span<const DbColumn> results);
// Returns a message for the user that explains why matchColumns() returned false.
std::u16string whatDiffers(const RVTableBlock&, std::span<const int> columns,
                           std::span<const DbColumn> results);

}  // namespace rowvane
