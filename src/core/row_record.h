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

    std::uint32_t count = 0;  // of item changes
    // Where the row was made, when it came from another control: see data/row_state.h.
    std::uint32_t originRow = 0, originEntry = 0;
};

// One row: a block with a small head and its cells behind it. Where a cell stands only the RowSet knows,
// which makes the row and gives access to its values.
class RVRowRecord {
 public:
    explicit RVRowRecord(std::uint32_t id) : id(id) {}
    RVRowRecord(const RVRowRecord&) = delete;
    RVRowRecord& operator=(const RVRowRecord&) = delete;

    bool hasOriginals() const { return changes && !changes->originals.empty(); }

    std::uint32_t id;  // unique among the rows of the table until they are all reset

    bool isNew : 1 = false;       // not in the database yet
    bool isModified : 1 = false;  // an item was changed
    bool isDeleted : 1 = false;   // in the delete buffer, or on the way there
    bool keyChanged : 1 = false;  // a key column of a row that isn't new was changed
    bool isUpdated : 1 = false;   // written to the database by the last update

    // --- Only the RowSet touches these.
    std::uint8_t hasValue[3] =
        {};  // a bit for each of the first 24 columns; the others have theirs further on
    RowChanges* changes = nullptr;
};
static_assert(sizeof(RVRowRecord) == 16);

// A control where rows were made, and how often these were changed here: see data/row_state.h.
struct RowOrigin {
    std::uint32_t owner = 0;  // 0: nobody yet
    std::uint32_t changes = 0, savedChanges = 0;
};
using RVRsmList = std::vector<RowOrigin>;

// A buffer of rows: those that are shown, deleted, or filtered out. The rows belong to their RowSet.
using RVDataBuffer = std::vector<RVRowRecord*>;

}  // namespace rowvane
