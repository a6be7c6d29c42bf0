#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "core/rows/row_record.h"

namespace rowvane {

class RowSet;

// What an update has written, and the previous state of its rows. It is needed until the transaction ends,
// because the database can roll it back. Rows are identified by their ids, because they can move. RowSet
// writes and reads this object.
struct WrittenRows {
    struct Row {
        std::uint32_t id;
        RowMarks marks;
        // The end of its values in `originals`; they begin where those of the previous row end.
        std::size_t originalsEnd;
        bool isElsewhere = false;  // another place has saved the same changes
    };
    std::vector<Row> rows;
    std::vector<RowChanges::Original> originals;

    // The previous value of an item that was replaced by a value from the database.
    struct Answered {
        std::uint32_t row;
        RowChanges::Original before;
    };
    std::vector<Answered> answers;
    struct CellName {
        std::uint32_t row;
        int column;
    };
    std::vector<CellName> documents;  // that were changed
    std::vector<CellName> unknown;    // whose values in the database were unknown

    std::size_t place = 0;  // the place to which the rows were written: see RowSet::turnTo
    RowSet* set = nullptr;  // the owner of the rows; null if they were deleted

    // Call this after the last row. A host program can execute many updates before it commits.
    void giveBackRoom() {
        rows.shrink_to_fit();
        originals.shrink_to_fit();
    }
};

}  // namespace rowvane
