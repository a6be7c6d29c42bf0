#pragma once

#include "platform/result.h"
#include "rowvane/storage.h"

namespace rowvane {

class RVInstance;

// Saves the documents that belong to the definition itself, not to its rows. Each has its own stream.
// `number` is the number of a nested report, or 0 for the outermost one.
Status saveDocuments(RVStorage&, const RVInstance&, int number = 0);
// Loads these documents. Skips damaged ones.
void loadDocuments(RVStorage&, RVInstance&, int number = 0);

}  // namespace rowvane
