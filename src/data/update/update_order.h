#pragma once

#include <vector>

#include "data/update/update_statement.h"

namespace rowvane {

class Database;
class RVTableBlock;
class RVUpdateContext;

// Returns whether an update would write a row, without reading from the database. If rows are saved to
// several places (see RowSet::turnTo), also returns true if only another place lacks their changes.
bool hasRowsToWrite(RVTableBlock&, const Database&);

// Returns all rows that must be written, in the order of their statements: first deleted ones, then new and
// changed ones in their order. If rows refer to others in the same table, as in a tree, a row is written
// after the row to which it refers, and deleted before it. The list is complete before the first statement is
// sent, because event handlers can move rows.
//
// If a key has changed, there are two ways to write the row:
// - An UPDATE changes the key. The rows are then in an order in which each new key is free.
// - The record is deleted and inserted again. This is only done if the result is the same: all columns are
//   written, and no other records depend on it. Some changes can't be saved in any other way, for example if
//   two rows exchange all their unique values.
std::vector<RowToWrite> rowsToWrite(RVUpdateContext&);

}  // namespace rowvane
