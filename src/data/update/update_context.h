#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <utility>

#include "core/notify.h"
#include "core/rows/row_set.h"
#include "data/update/free_keys.h"
#include "data/update/update_columns.h"
#include "data/update/update_statement.h"
#include "platform/database/database.h"

namespace rowvane {

class RVInstance;
class RVTableBlock;

// An event about an update. For a nested report, the host program of the outermost report receives it if it
// has requested this event. While the object exists, the number of the updated row can also be requested from
// the control that sends the event.
class UpdateEvent {
 public:
    UpdateEvent(RVInstance&, RVNotifyCode);
    ~UpdateEvent();
    UpdateEvent(const UpdateEvent&) = delete;
    UpdateEvent& operator=(const UpdateEvent&) = delete;

    RVInstance& control;
    std::int32_t send(const NotifyWords& = {}) const;
    // Reports why the update has failed. The user sees the message if no event handler handles the error.
    void reportError(int message, const Error&, std::u16string_view statement = {}) const;

 private:
    RVInstance& updated_;
    const RVNotifyCode code_;
    const int rowBefore_;
    const RVBuffer bufferBefore_;
};

enum class Sent : std::uint8_t { Failed, Done, Skipped };

// The data for an update of a control, or for the reselect of a row: the columns, the current row, and the
// statement for it.
class RVUpdateContext {
 public:
    RVUpdateContext(RVInstance&, std::shared_ptr<Database>);

    RVInstance& instance;
    RVTableBlock& table;
    RowSet& rows;
    const std::shared_ptr<Database> database;

    std::u16string updateTable;
    bool onlyProcedures = false;  // only procedures may write: no statements are generated
    const UpdateColumns columns;
    FreeKeys freeKeys;
    const bool isShownToHost;  // the host program sees the statements
    UpdateStatement statement;

    // The row that is being written. The host program can request its number.
    RowToWrite at;
    RVRowRecord& row() const { return *at.row; }
    void moveTo(const RowToWrite&);
    // Finds the row again after an event handler may have moved it. Returns false if it no longer exists, was
    // deleted, or was restored.
    bool findRow();

    // Returns a name for the place to which the rows are written: the table, and the procedures that write
    // them.
    std::u16string place() const;

    // The database may contain other values than those that were written.
    bool hasToRead = false;
    // Row ids with columns that refer to a key which another row has given up. The database may have changed
    // these references.
    std::set<std::pair<std::uint32_t, int>> followers;
    // The ids of rows whose statements were skipped, because the host program will send them itself.
    std::set<std::uint32_t> skipped;
    // Returns whether the user of the database has permission to read the columns.
    bool mayRead();
    // Returns, for example, "SELECT a, b FROM t".
    std::u16string select(const std::vector<int>& columns) const;

    // What the update has written, until the transaction has ended. Null for a reselect.
    std::shared_ptr<WrittenRows> written;
    RowSet::Marks marks = RowSet::Marks::StillSeen;

 private:
    const std::uint64_t generation_;
    std::optional<bool> mayRead_;
};

// Returns the error for a row that was moved or deleted while it was being written.
Error movedRowError();

// Shows a statement to the host program, which can replace or skip it, or stop the update. Returns Done if
// the statement can be sent.
Sent rvUpdateShowOwner(RVUpdateContext&, std::u16string& text);

// Shows the statement of the context to the host program, and then sends it. Sets `touched` to the number of
// rows that it has changed.
Sent rvUpdateExecute(RVUpdateContext&, std::int64_t& touched);

}  // namespace rowvane
