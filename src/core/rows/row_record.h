#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

#include "core/types.h"

namespace rowvane {

// What a row remembers of its changes; only rows that were changed have it.
struct RowChanges {
    // A value as it was before its first change.
    struct Original {
        int column;
        bool isNull;
        std::array<std::byte, 16> cell;
    };
    std::vector<Original> originals;  // by column

    // Of items: all, and those that other controls know.
    std::uint32_t count = 0, toldCount = 0;
    // Where the row was made, when it came from another control: see data/exchange/row_state.h.
    std::uint32_t originRow = 0, originEntry = 0;
};

// What the next update has to do with a row, and what other controls have to hear of it.
struct RowMarks {
    bool isNew : 1 = false;       // not in the database yet
    bool isModified : 1 = false;  // an item was changed
    bool isDeleted : 1 = false;   // in the delete buffer, or on the way there
    // An update has written all this. The other marks stay beside it while the host may still take it back.
    bool isWritten : 1 = false;
    // The same, and over: only the controls with which rows are exchanged still have to hear of it.
    bool isUntold : 1 = false;

    bool operator==(const RowMarks&) const = default;
};

// One row: a block with a small head and its cells behind it. Where a cell stands only the RowSet knows,
// which makes the row, gives access to its values and keeps its marks.
class RVRowRecord {
 public:
    explicit RVRowRecord(std::uint32_t id) : id(id) {}
    RVRowRecord(const RVRowRecord&) = delete;
    RVRowRecord& operator=(const RVRowRecord&) = delete;

    std::uint32_t id;  // unique among the rows of the table until they are all reset

    const RowMarks& marks() const { return marks_; }
    bool isNew() const { return marks_.isNew; }
    bool isModified() const { return marks_.isModified; }
    bool isDeleted() const { return marks_.isDeleted; }
    bool hasOriginals() const { return changes_ && !changes_->originals.empty(); }

 private:
    friend class RowSet;

    RowMarks marks_;
    // A bit for each of the first 24 columns; the others have theirs further on.
    static constexpr std::size_t hasValueOffset = sizeof(id) + sizeof(marks_);
    std::uint8_t hasValue_[3] = {};
    RowChanges* changes_ = nullptr;
};
static_assert(sizeof(RVRowRecord) == 16);

// A control where rows were made, and how often these were changed here: see data/exchange/row_state.h.
struct RowOrigin {
    std::uint32_t owner = 0;  // 0: nobody yet
    std::uint32_t changes = 0, savedChanges = 0;
};
using RVRsmList = std::vector<RowOrigin>;

// A buffer of rows: those that are shown, deleted, or filtered out. The rows belong to their RowSet.
using RVDataBuffer = std::vector<RVRowRecord*>;

}  // namespace rowvane
