#pragma once

#include <cstdint>
#include <span>

#include "core/rows/row_set.h"
#include "platform/result.h"

namespace rowvane {

class RVInstance;

// Documents that nobody showed when their rows came were left in the database. They are read when a control
// that came later looks at their record, or when they have to go somewhere with it.

// Those of some rows, for whoever can't do without: it connects and waits if need be. `first` is the number
// of the first row in the primary buffer, -1 for rows of another one.
Status readLeftDocuments(RVInstance&, std::span<RVRowRecord* const>, std::int32_t first);
// Before the rows become new ones, for which the database has nothing. False when that fails; the owner or
// people hear why.
bool takeDocumentsAlong(RVInstance&, std::span<RVRowRecord* const>, std::int32_t first);

// Before an object is drawn on a row of the primary buffer. What people keep is made with its documents or
// fails. A window neither connects nor waits for others: there they may come only with the next look.
void bringDocumentsToDraw(RVInstance&, std::int32_t row);
// People step to a record, or a control begins to show it. This may connect.
void bringDocumentsOfRecord(RVInstance&, std::int32_t row);

}  // namespace rowvane
