#pragma once

#include "rowvane/rowvane.h"

// What both tables hand to other modules in blocks of memory: reports, rows, lists of names.

namespace rowvane {

// The whole report, for another module or program.
int32_t saveReportBlock(RVHandle control, void** bytes, int32_t* rows, int64_t* length);
// A report with its rows out of such a block. Storages aren't needed afterwards: there is none.
int32_t loadReportBlock(RVHandle control, const void* bytes, int64_t length, void** storage, RVHandle* loaded,
                        int32_t* answer);
// The same in a window where that of `control`, or else `window`, stands. Data stores get one only where
// rvSetDataStoreHWndBehavior says so; with a `style` of its own every report but rich text counts as one.
int32_t loadReportBlockInWindow(RVHandle control, RVHandle window, const void* bytes, int64_t length,
                                uint32_t style, int32_t, uintptr_t, uintptr_t, void** storage,
                                RVHandle* loaded, RVHandle* newWindow, int32_t* answer);

// The rows alone, with what the next update has to do with them.
int32_t saveRowsBlock(RVHandle control, void** bytes, int64_t* length, int32_t* answer);
int32_t loadRowsBlock(RVHandle control, const void* bytes, int64_t length, int32_t* answer);

// The lists of a crosstab; each array is one block with its texts.
int32_t crosstabLists(RVHandle control, const char16_t*** source, int32_t* sourceCount,
                      const char16_t*** columns, int32_t* columnCount, const char16_t*** rows,
                      int32_t* rowCount, const char16_t*** values, int32_t* valueCount, int32_t* answer);

}  // namespace rowvane
