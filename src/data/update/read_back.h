#pragma once

#include <span>

#include "data/update/update_statement.h"

namespace rowvane {

class RVUpdateContext;

// Rows that are deleted and inserted again are written as a whole. Before that they take over what others
// have changed in them, unless the DELETE would notice it. False leaves the reason in the context.
bool readReplaced(RVUpdateContext&, std::span<const RowToWrite>);

// Reads the rows that an update has written again, and takes over what the database made of them: it fills in
// defaults, runs triggers, works out columns and rounds. A rollback takes that back as well. Nothing is read
// where the database has just what it was given. False leaves the reason in the context.
bool readBack(RVUpdateContext&, std::span<const RowToWrite> written);

}  // namespace rowvane
