#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "core/rows/row_record.h"

namespace rowvane {

class RowSet;

// What an update has written, and what its rows were before: as long as the database may still undo it. Rows
// are known by their ids, since they move meanwhile. Filled and read by the RowSet.
struct WrittenRows {
    struct Row {
        std::uint32_t id;
        RowMarks marks;
        std::size_t originalsEnd;  // behind those of the row before
        bool isElsewhere = false;  // another place has got the same changes
    };
    std::vector<Row> rows;
    std::vector<RowChanges::Original> originals;

    // What cells held before the database gave them other values.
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
    std::vector<CellName> unknown;    // that only the database knew

    std::size_t place = 0;  // to which all this went
    RowSet* set = nullptr;  // whose rows these are; null once they are gone

    // No more rows come, but a program may commit only after many updates.
    void giveBackRoom() {
        rows.shrink_to_fit();
        originals.shrink_to_fit();
    }
};

}  // namespace rowvane
