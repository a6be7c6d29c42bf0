#pragma once

#include <optional>
#include <string>

#include "platform/database/database.h"

namespace rowvane {

class RVInstance;
class RVRowRecord;

// Large values: documents and drawings in columns of type BLOB. They don't come with their row but are read
// and written one by one, from the table and by the key that the object which shows the column names.

// Puts the row's values into a key clause: "id = :id AND part = :#2". None when a value can't be written.
std::optional<std::u16string> rvBlobExpandKeyClause(const RVInstance&, const Database&, const RVRowRecord&,
                                                    std::u16string_view clause);

// Whether an object shows large values, so that rows have to be read with them.
bool showsBlobs(const RVInstance&);
Status rvBlobFetchRow(RVInstance&, Database&, RVRowRecord&);

// Those that were changed, or also all that stand in the row itself, which is a new one in the database.
enum class Documents : bool { Changed, OfNewRow };
// Writes them. A failure leaves its statement in `statement`.
Status rvBlobUpdateRow(RVInstance&, Database&, const RVRowRecord&, Documents, std::u16string& statement);

// Takes all for written, after an update.
void forgetBlobChanges(RVInstance&);

}  // namespace rowvane
