#pragma once

#include "rowvane/rowvane.h"

// Functions of both tables that exchange reports, rows and lists of names with other modules, as blocks of
// memory.

namespace rowvane {

// Saves a whole report in a block.
int32_t saveReportBlock(RVHandle control, void** bytes, int32_t* rows, int64_t* length);
// Loads a report with its rows from such a block. Sets `storage` to null, because the report needs none.
int32_t loadReportBlock(RVHandle control, const void* bytes, int64_t length, void** storage, RVHandle* loaded,
                        int32_t* answer);
// Loads a report into a new window, which replaces that of `control`, or else `window`. Data stores only get
// a window if rvSetDataStoreHWndBehavior specifies it. If `style` isn't 0, all reports except rich text are
// treated as data stores.
int32_t loadReportBlockInWindow(RVHandle control, RVHandle window, const void* bytes, int64_t length,
                                uint32_t style, int32_t, uintptr_t, uintptr_t, void** storage,
                                RVHandle* loaded, RVHandle* newWindow, int32_t* answer);

// These functions save and load only the rows, with their states for the next update.
int32_t saveRowsBlock(RVHandle control, void** bytes, int64_t* length, int32_t* answer);
int32_t loadRowsBlock(RVHandle control, const void* bytes, int64_t length, int32_t* answer);

// Returns the lists of a crosstab. Each array is one block that includes its strings.
int32_t crosstabLists(RVHandle control, const char16_t*** source, int32_t* sourceCount,
                      const char16_t*** columns, int32_t* columnCount, const char16_t*** rows,
                      int32_t* rowCount, const char16_t*** values, int32_t* valueCount, int32_t* answer);

}  // namespace rowvane
