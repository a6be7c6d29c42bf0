#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "data/retrieve/retrieve_args.h"
#include "platform/database/database.h"
#include "rowvane/codes.h"

namespace rowvane {

// Whether handlers of the host may run between rows: they may cancel, read, or end the control.
enum class Messages : std::uint8_t { Hold, Process };

// Fills the control with rows from its data source. Returns their number, RV_ERR_FAILED, or RV_ERR_CANCELLED
// if an event handler refused.
int rvTableRetrieve(RVInstance&, const RetrieveArguments* = nullptr, Messages = Messages::Hold);

// The rows of a crosstab: worked out from those that its data source brings, which also tell its columns.
// False when there was an error. In crosstab/.
bool retrieveCrosstab(RVInstance&, const RetrieveArguments&, Messages);

// Asks the user for the arguments that the definition declares; nothing when the answer is no. In control/.
std::optional<RetrieveArguments> rvRetrieveArgsPrompt(RVInstance&);

// The next rows of a source that is retrieved as needed, or all that are left. False when there was nothing
// to do or the database failed.
enum class MoreRows : bool { Some, All };
bool rvRetrieveContinue(RVInstance&, MoreRows);
// Brings all that are left, for whoever can't do with some. An error when they can't come: then the report is
// incomplete until the next retrieve.
Status retrieveRest(RVInstance&);
// The same for who may also ask while rows come, and then does with those that are there.
bool hasAllRows(RVInstance&);
// Whether what the report shows depends on all rows.
bool needsAllRows(RVInstance&);
// Whether there is a row with this number (from 0), which may still have to come.
bool reachesRow(RVInstance&, int row);
// Ends such a retrieve with the rows that are there.
void rvRetrieveCloseCursor(RVInstance&);

// Takes all rows out of all buffers, and ends a retrieve that would bring more.
void rvTableReset(RVInstance&);

// Asks people which rows a select shall bring: the same select with their criteria, none when they cancelled
// or nobody can be asked. Implemented in dialogs/.
std::optional<std::u16string> askWhatToRetrieve(RVInstance&, const std::shared_ptr<Database>&,
                                                std::u16string_view select);

}  // namespace rowvane
