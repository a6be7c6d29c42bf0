#pragma once

#include "core/transaction.h"

namespace rowvane {

class RVInstance;

// The connection for the next statements; tells the owner when there is none, and answers null.
Database* openTransaction(RVInstance&);
// Ends a connection of the control's own.
void closeTransaction(RVInstance&);

// Tells the owner about an error, or the user when the owner doesn't handle it. `message` is the number of a
// text that may take the reason. Always false.
bool reportDatabaseError(RVInstance&, int message, const Error& reason = {});

// A box with a text and the caption of the control's messages; nothing when it shows none.
void showMessage(RVInstance&, std::u16string_view text);

}  // namespace rowvane
