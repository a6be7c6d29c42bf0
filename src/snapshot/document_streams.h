#pragma once

#include "platform/result.h"
#include "rowvane/storage.h"

namespace rowvane {

class RVInstance;

// The documents that belong to the definition itself, not to its rows, each in a stream. `number` is that of
// a report inside, 0 for the outermost.
Status saveDocuments(RVStorage&, const RVInstance&, int number = 0);
// Those that are there; damaged ones count as none.
void loadDocuments(RVStorage&, RVInstance&, int number = 0);

}  // namespace rowvane
