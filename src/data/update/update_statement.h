#pragma once

#include <array>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/rows/row_set.h"
#include "platform/database/database.h"

namespace rowvane {

class FreeKeys;
class RVTableBlock;
class UpdateColumns;

// The statements that write a row or read it again; the numbers are those that owners are told.
enum class StatementKind : std::uint8_t { Select = 1, Insert, Delete, Update };

// A row that is written, and where it stands.
struct RowToWrite {
    RVRowRecord* row = nullptr;
    std::uint32_t id = 0;
    RVBuffer buffer = RVBuffer::Primary;
    int index = 0;
    StatementKind kind = StatementKind::Select;
    // Two statements write a row that is deleted and inserted again, or that takes a free key until the one
    // that is wanted is free, too.
    enum class Part : std::uint8_t { Whole, First, Last };
    Part part = Part::Whole;
};

// A statement about a row: its text, in which values stand as literals or are bound, and its way to the
// database. One object serves all rows of an update, so that statements are prepared once.
class UpdateStatement {
 public:
    // While somebody looks at a statement, the row may change.
    enum class Seen : bool { No, Yes };
    UpdateStatement(const RVTableBlock&, const UpdateColumns&, Database&, Seen = Seen::No,
                    const FreeKeys* = nullptr);

    // --- Its text
    void start(std::u16string_view beginning);
    // Appends a value of the row, or a placeholder that stands for it. False when the database can't take it.
    bool appendValue(const RVRowRecord&, int column, CellVersion = CellVersion::Current);
    // Appends the condition that finds the row by this value.
    bool appendComparison(const RVRowRecord&, int column, CellVersion, Compared ofKeys = Compared::Key);
    // The same for all columns of the key with which it was retrieved.
    bool appendKey(const RVRowRecord&);
    std::u16string text;
    bool hasCondition = true;  // false: its WHERE clause finds no row
    void useLiterals() { style_ = DbFeatures::Parameters::Literals; }
    // The text with the values of the row in place of what stands for them, and the one that owners see:
    // that, unless the database wants them to see placeholders.
    std::u16string withValues(const RVRowRecord&) const;
    std::u16string shown(const RVRowRecord&) const;
    // The owner has put another text in its place, which is his own business.
    void replace(std::u16string text);
    bool isReplaced = false;
    // Whether an INSERT names the columns without a value. Where it doesn't, they take their defaults.
    bool listsNulls() const { return style_ != DbFeatures::Parameters::Literals && !bindsUnseen_; }
    // Whether an UPDATE has to write the item: a key that was set to what it was needn't.
    bool isItemChanged(const RVRowRecord&, int column) const;

    // Whether the text that was made for the row before fits this one as well. With bound values it does when
    // the same columns are changed and empty.
    bool fits(const RowToWrite&);
    bool isGenerated = false;  // and all values were found good

    // The columns of a new row's key that the database fills in, and whether the statement asks what it makes
    // of them.
    std::vector<int> leftOut;
    bool asks = false;
    // What an INSERT ends with to ask.
    std::u16string returning() const;
    // The answer, in the same order, after the statement was sent. Null when there is none.
    DbCursor* answer = nullptr;

    // --- Its way
    DbParameter parameter(const RVRowRecord&, int column, CellVersion) const;
    // Takes the values that the row has at this moment.
    bool bind(const RowToWrite&);
    // Answers how many rows it touched.
    bool send(const RowToWrite&, std::int64_t& touched);
    // Rows with the same statement may go to the database together. Those that wait have to be sent before
    // another statement is made, and at the end.
    bool sendsTogether = false;
    bool sendWaiting();
    // Why a statement that touched no row, or too many, has failed although the database didn't mind.
    std::optional<Error> fault(std::int64_t touched) const;

    Error error;                       // why the last one failed
    std::optional<RowToWrite> failed;  // the row at fault, when it was one that waited

 private:
    bool fail(Error);
    CellValue value(const RVRowRecord&, int column, CellVersion) const;
    std::optional<std::u16string> literal(const RVRowRecord&, int column, CellVersion) const;
    bool canStore(int column, CellVersion, const CellValue&) const;
    bool isPrepared(StatementKind) const;
    bool canWait(StatementKind) const;

    const RVTableBlock& table_;
    const RowSet& rows_;
    const UpdateColumns& columns_;
    Database& database_;
    const Seen seen_;
    const FreeKeys* const freeKeys_;
    DbFeatures::Parameters style_;
    bool bindsUnseen_ = false;  // although the database shows literals to those who look

    struct Bound {
        int column;
        CellVersion version;
        std::size_t begin, end;  // of what stands for it in the text
    };
    std::vector<Bound> bound_;
    std::vector<std::uint8_t> shape_;      // what the text depended on: by column, its kind at the end
    std::vector<DbParameter> parameters_;  // of the rows that wait and of the last one
    std::deque<std::u16string> texts_;     // the values of a row that may change before it is sent
    std::vector<RowToWrite> waiting_;

    // The last statement of each kind: one with the same text is not prepared again.
    struct Prepared {
        std::unique_ptr<DbCursor> cursor;
        std::u16string text;
        std::u16string returning;  // behind it
    };
    std::array<Prepared, 5> prepared_;
};

// Why a row can't be found without a key, or when nobody told which one the database made.
Error noKeyError();
Error unknownKeyError();

}  // namespace rowvane
