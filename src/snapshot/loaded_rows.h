#pragma once

#include <memory>
#include <vector>

#include "core/rows/row_set.h"
#include "core/rows/table_source.h"
#include "rowvane/storage.h"
#include "snapshot/row_stream.h"

namespace rowvane {

class RVInstance;

// Rows on their way from a storage into a report, which doesn't change before all of them are in order.
class LoadedRows {
 public:
    explicit LoadedRows(const RVInstance&);
    ~LoadedRows();

    // Of the primary buffer first. False for damaged rows, and for those of other columns.
    bool read(RVStream&, RVBuffer);
    bool readOriginalValues(RVStream&, RVBuffer);
    RowStates states() const { return states_; }

    // Puts them in the place of those that the report has. A crosstab is made of them; false when that fails.
    bool moveInto(RVInstance&);

    RowSet rows;

 private:
    bool readCrosstab(RowStreamReader&);

    const RVInstance& instance_;
    std::vector<StreamColumn> columns_;
    std::vector<RVArgumentValue> arguments_;
    std::unique_ptr<RVInstance> crosstabSource_;
    RowStates states_ = RowStates::Without;
};

}  // namespace rowvane
