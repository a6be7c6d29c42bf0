#pragma once

#include <memory>
#include <vector>

#include "core/rows/row_set.h"
#include "core/rows/table_source.h"
#include "rowvane/storage.h"
#include "snapshot/row_stream.h"

namespace rowvane {

class RVInstance;

// Rows that are being read for a report. The report only changes when all of them are valid.
class LoadedRows {
 public:
    explicit LoadedRows(const RVInstance&);
    ~LoadedRows();

    // Read the primary buffer first. Returns false if the rows are damaged or have other columns.
    bool read(RVStream&, RVBuffer);
    bool readOriginalValues(RVStream&, RVBuffer);
    RowStates states() const { return states_; }

    // Replaces the rows of the report. A crosstab is generated from them. Returns false if this fails.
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
