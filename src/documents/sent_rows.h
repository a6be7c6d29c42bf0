#pragma once

#include "data/row_range.h"
#include "documents/document_server.h"

namespace rowvane {

class RVOleGob;

// Sends the values of some rows to the document of an object, in the format that its server requests: one
// line for each row, or for each group if the values are aggregated.
void sendRows(RVInstance&, const RVOleGob&, RowSpan, ProgramDocument&);

// Compares the positions of two rows, from 0, in the data for the document. Returns -1, 1, or 0 if both are
// in the same line.
int compareSentRows(RVInstance&, const RVOleGob&, std::int32_t first, std::int32_t second);

}  // namespace rowvane
