#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "core/types.h"
#include "platform/database/login.h"
#include "platform/result.h"

namespace rowvane {

class Database;
class DbCursor;

// How a control reaches its database: through the connection that its host has bound to it, or through one of
// its own, made from the connection texts. Kept by RVTableBlock.
struct RVTransaction {
    std::shared_ptr<Database> bound;  // the host's, who may give it back at any time
    DbLogin login;

    // The last error, as hosts ask for it.
    int errorCode = 0;
    std::u16string errorText;

    // The statement that is being sent, while the owner looks at it and may put another in its place.
    std::u16string statement;
    bool isUpdating = false;
    // The row that an update writes at the moment, from 1; 0 at any other time.
    int updatedRow = 0;
    RVBuffer updatedBuffer = RVBuffer::Primary;

    // A retrieve that goes on when more rows are asked for, and what a handler may do to a running one.
    std::shared_ptr<Database> current;  // the connection of the cursor
    std::unique_ptr<DbCursor> cursor;
    std::u16string select;     // its statement
    std::vector<int> columns;  // of the data source, that it fills in order; 0 for one that is gone
    bool fetching = false;
    bool moreRows = false;
    std::optional<Error> incomplete;  // why rows are missing that the last retrieve should have brought
    bool processesMessages = false;   // while the database works
    // One of the control's own, as long as windows may want documents that were left in the database.
    std::shared_ptr<Database> forDocuments;
    // Whoever retrieves rows for this control looks there, too.
    std::shared_ptr<bool> cancelled = std::make_shared<bool>(false);

    RVTransaction();
    RVTransaction(RVTransaction&&) noexcept;
    RVTransaction& operator=(RVTransaction&&) noexcept;
    ~RVTransaction();
    void closeCursor();
};

}  // namespace rowvane
