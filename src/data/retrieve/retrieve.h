#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "data/retrieve/retrieve_args.h"
#include "platform/database/database.h"
#include "rowvane/codes.h"

namespace rowvane {

// Specifies whether window messages are processed and events are sent between rows. An event handler can then
// cancel the retrieve, read the rows, or destroy the control.
enum class Messages : std::uint8_t { Hold, Process };

// Specifies whether a column gets another type if a value in the database doesn't fit the declared one.
enum class ColumnTypes : std::uint8_t { Declared, Fitting };

// Fills the control with rows from its data source. Returns their number, RV_ERR_FAILED, or RV_ERR_CANCELLED
// if an event handler refused.
int rvTableRetrieve(RVInstance&, const RetrieveArguments* = nullptr, Messages = Messages::Hold,
                    ColumnTypes = ColumnTypes::Declared);

// Computes the rows of a crosstab from the rows of its data source, which also determine its columns. Returns
// false if there was an error. Implemented in crosstab/.
bool retrieveCrosstab(RVInstance&, const RetrieveArguments&, Messages, ColumnTypes);

// Asks the user for the arguments that the definition declares. Returns nothing if the user cancels.
// Implemented in control/.
std::optional<RetrieveArguments> rvRetrieveArgsPrompt(RVInstance&);

// Retrieves further rows of a data source that is retrieved as needed: some of them, or all. Returns false if
// there are none, or if the database reports an error.
enum class MoreRows : bool { Some, All };
bool rvRetrieveContinue(RVInstance&, MoreRows);
// Retrieves all remaining rows. Returns an error if this isn't possible. In that case, the report is
// incomplete until the next retrieve.
Status retrieveRest(RVInstance&);
// Does the same as retrieveRest(), but returns true while a retrieve is running, so that the caller uses the
// rows that already exist.
bool hasAllRows(RVInstance&);
// Returns whether the display of the report depends on all rows, for example because they are sorted.
bool needsAllRows(RVInstance&);
// Returns whether there is a row with this number (from 0). Retrieves further rows if necessary.
bool reachesRow(RVInstance&, int row);
// Ends a running or paused retrieve. The control keeps the rows that it already has.
void rvRetrieveCloseCursor(RVInstance&);

// Removes all rows from all buffers, and ends a running or paused retrieve.
void rvTableReset(RVInstance&);

// Asks the user which rows a select should return. Returns the select with the criteria of the user. Returns
// nothing if the user cancels or there is no user interface. Implemented in dialogs/.
std::optional<std::u16string> askWhatToRetrieve(RVInstance&, const std::shared_ptr<Database>&,
                                                std::u16string_view select);

}  // namespace rowvane
