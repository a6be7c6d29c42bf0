#pragma once

#include <vector>

#include "data/update/update_statement.h"

namespace rowvane {

class RVUpdateContext;

// All rows that wait to be written, in the order of their statements: deleted ones first, then new and
// changed ones as they stand. Where they refer to others of the same table, as in a tree, a row comes when
// that to which it refers is there, and goes before it. The list is made before the first statement, since
// owners who look at one may move rows.
//
// A record that gets another key is deleted and inserted again only where that is the same as a change of its
// key: it is written as a whole, and nothing hangs on it. Some rows can be saved in no other way, such as two
// that exchange all that has to be unique. Everywhere else the key changes in place, in an order in which
// each row finds its new one free.
std::vector<RowToWrite> rowsToWrite(RVUpdateContext&);

}  // namespace rowvane
