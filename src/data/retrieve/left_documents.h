#pragma once

#include <cstdint>
#include <span>

#include "core/rows/row_set.h"
#include "platform/result.h"

namespace rowvane {

class RVInstance;

// Documents that no object displayed when their rows were retrieved. They were left in the database. They are
// read when a control displays their record, or when the record is copied or saved elsewhere.

// Reads all documents of some rows. Opens a connection, and waits for the database if necessary. `first` is
// the number of the first row in the primary buffer, or -1 for rows of another buffer.
Status readLeftDocuments(RVInstance&, std::span<RVRowRecord* const>, std::int32_t first);
// Reads the documents of rows that are about to become new rows or to be copied. Afterwards, they could no
// longer be found in the database. If this fails, reports the error and returns false.
bool takeDocumentsAlong(RVInstance&, std::span<RVRowRecord* const>, std::int32_t first);

// Reads the documents of a row in the primary buffer before its objects are drawn. If they can't be read, an
// active job fails. A window neither opens a connection nor waits for the database: it may display the
// documents only when it is drawn the next time.
void bringDocumentsToDraw(RVInstance&, std::int32_t row);
// Reads the documents of a record when the user goes to it, or when a control begins to display it. Can open
// a connection.
void bringDocumentsOfRecord(RVInstance&, std::int32_t row);

}  // namespace rowvane
