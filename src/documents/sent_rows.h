#pragma once

#include "data/row_range.h"
#include "documents/document_server.h"

namespace rowvane {

class RVOleGob;

// Hands the values that an object wants of some rows to its document, in the form that the program takes: a
// line for each row, or for each group where they are summed up.
void sendRows(RVInstance&, const RVOleGob&, RowSpan, ProgramDocument&);

// In which order two rows, from 0, come to the document: -1, 0 when they fall on one line, or 1.
int compareSentRows(RVInstance&, const RVOleGob&, std::int32_t first, std::int32_t second);

}  // namespace rowvane
