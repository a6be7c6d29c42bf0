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

// The connection of a control to its database. The host program binds one, or the control creates its own
// from the login. Belongs to RVTableBlock.
struct RVTransaction {
    std::shared_ptr<Database> bound;  // of the host program, which can close it at any time
    DbLogin login;

    // The last error, which host programs can read.
    int errorCode = 0;
    std::u16string errorText;

    // The statement that is about to be executed. An event handler can read and replace it.
    std::u16string statement;
    bool isUpdating = false;
    // The row that an update is writing, from 1. 0 if no update is running.
    int updatedRow = 0;
    RVBuffer updatedBuffer = RVBuffer::Primary;

    // --- The current retrieve, which can continue when more rows are needed
    std::shared_ptr<Database> current;  // the connection of the cursor
    std::unique_ptr<DbCursor> cursor;
    std::u16string select;     // the statement of the cursor
    std::vector<int> columns;  // for each result column: the number of the column, or 0 if it was destroyed
    bool fetching = false;
    bool moreRows = false;
    bool awaitsRows = false;          // a retrieve is running, and its rows haven't been retrieved yet
    std::optional<Error> incomplete;  // why the last retrieve didn't return all rows
    bool processesMessages = false;   // processes window messages while the database is working
    // A separate connection of the control, for documents that are only read when they are displayed.
    std::shared_ptr<Database> forDocuments;
    // Becomes true if the retrieve is canceled. Nested retrieves for this control check it, too.
    std::shared_ptr<bool> cancelled = std::make_shared<bool>(false);

    RVTransaction();
    RVTransaction(RVTransaction&&) noexcept;
    RVTransaction& operator=(RVTransaction&&) noexcept;
    ~RVTransaction();
    void closeCursor();
};

}  // namespace rowvane
