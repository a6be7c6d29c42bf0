#pragma once

#include <memory>
#include <string>

#include "core/rows/row_set.h"
#include "data/update/update_columns.h"
#include "data/update/update_statement.h"
#include "platform/database/database.h"

namespace rowvane {

class RVInstance;
class RVTableBlock;

enum class Sent : std::uint8_t { Failed, Done, Skipped };

// What one update of a control, or the reselect of a row, works with: the columns, the row that it is at, and
// the statement for it.
class RVUpdateContext {
 public:
    RVUpdateContext(RVInstance&, std::shared_ptr<Database>);

    RVInstance& instance;
    RVTableBlock& table;
    RowSet& rows;
    const std::shared_ptr<Database> database;

    std::u16string updateTable;
    bool onlyProcedures = false;  // may write: no statement is generated
    const UpdateColumns columns;
    UpdateStatement statement;

    // The row that is being written.
    RowToWrite at;
    RVRowRecord& row() const { return *at.row; }
    void moveTo(RVBuffer, int index, StatementKind);
    // After a call to the outside: where it stands now. False when it left its buffer.
    bool findRow();

    // What the update has written, until it is known whether that stays. None for a reselect.
    std::shared_ptr<WrittenRows> written;
    RowSet::Marks marks = RowSet::Marks::StillSeen;

 private:
    const std::uint64_t generation_;
};

// Shows the statement to the owner, who may replace, skip or stop it; Done when it can be sent.
Sent rvUpdateShowOwner(RVUpdateContext&);

// The same, and then sends it. Answers how many rows it touched.
Sent rvUpdateExecute(RVUpdateContext&, std::int64_t& touched);

}  // namespace rowvane
