#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "core/rows/row_set.h"
#include "platform/database/database.h"

namespace rowvane {

class RVInstance;
class RVTableBlock;

// The statements that write a row or read it again; the numbers are those that owners are told.
enum class StatementKind : std::uint8_t { Select = 1, Insert, Delete, Update };

enum class Sent : std::uint8_t { Failed, Done, Skipped };

// What all statements of one run have in common: how the database wants to be spoken to, the names of the
// columns in statements, and the row that is being written. Values stand in the text as literals, or are
// bound.
class RVUpdateContext {
 public:
    RVUpdateContext(RVInstance&, std::shared_ptr<Database>);

    RVInstance& instance;
    RVTableBlock& table;
    RowSet& rows;
    const std::shared_ptr<Database> database;

    std::u16string updateTable;
    bool onlyProcedures = false;        // may write: no statement is generated
    std::vector<std::u16string> names;  // by column from 0; empty for those that are in no statement
    std::vector<int> keys;
    int timestampColumn = 0;  // 0: none
    int identityColumn = 0;
    std::u16string timestampName;

    DbManners::Parameters style;
    // Values are bound although the database shows them as literals to those who look.
    bool bindsUnseen = false;

    // --- The row that is being written
    // False when it is no longer at its place, after a call to the outside.
    bool isRowThere() const;
    RVRowRecord* row = nullptr;
    std::uint32_t rowId = 0;
    RVBuffer buffer = RVBuffer::Primary;
    int index = 0;
    StatementKind kind = StatementKind::Select;

    // --- Its statement
    // Whether the item has to be written: a key that was set to what it was needn't.
    bool isItemChanged(int column) const;
    void startStatement(std::u16string_view text);
    std::u16string text;
    bool hasPlaceholders() const { return !bound_.empty(); }
    bool hasCondition = true;  // false: its WHERE clause finds no row
    // Whether the statement for the row before fits this one as well: with bound values it does when the same
    // columns are changed and empty.
    bool isStatementReusable(StatementKind);
    bool isGenerated = false;  // by buildStatement(), which found all values good
    // New rows with the same statement may go to the database together. Those that wait have to be sent at
    // the end; when that fails, the row at fault is the one that is being written.
    bool insertsTogether = false;
    bool sendWaiting();
    Error error;  // why the last one failed

    // What came from the database replaces a value of the row; when the run fails, the old ones return.
    bool storeAnswer(int column, const CellValue&);
    void takeBackAnswers();

 private:
    friend bool rvUpdateWriteValue(RVUpdateContext&, int column, CellVersion);
    friend Sent rvUpdateExecute(RVUpdateContext&, StatementKind, std::int64_t& touched);

    void prepareNames();
    bool bindValues();
    bool canStore(int column, CellVersion, const CellValue&);

    struct Bound {
        int column;
        CellVersion version;
    };
    std::vector<Bound> bound_;
    std::vector<std::uint8_t> shape_;  // what the last statement depended on: by column, its kind at the end
    std::vector<DbParameter> parameters_;  // kept for their memory
    struct Waiting {
        RVRowRecord* row;
        int index;
    };
    std::vector<Waiting> waiting_;  // whose values are the parameters

    // The last statement of each kind: one with the same text is not prepared again.
    struct Prepared {
        std::unique_ptr<DbCursor> cursor;
        std::u16string text;
    };
    std::array<Prepared, 5> prepared_;

    struct Replaced {
        std::uint32_t row;
        int column;
        CellValue value;
        std::u16string text;
    };
    std::vector<Replaced> replaced_;
    std::uint64_t generation_;
};

// Appends a value of the row to the statement, or a placeholder that stands for it. False when the database
// can't take such a value.
bool rvUpdateWriteValue(RVUpdateContext&, int column, CellVersion = CellVersion::Current);

// Appends the condition that finds the row by this value.
bool rvUpdateWriteComparison(RVUpdateContext&, int column, CellVersion);

// Shows the statement to the owner, who may replace, skip or stop it; Done when it can be sent.
Sent rvUpdateShowOwner(RVUpdateContext&, StatementKind);

// The same, and then sends it. Answers how many rows it touched.
Sent rvUpdateExecute(RVUpdateContext&, StatementKind, std::int64_t& touched);

// Why a row without a key can't be found.
Error noKeyError();

}  // namespace rowvane
