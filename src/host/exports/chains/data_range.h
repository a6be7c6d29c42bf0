#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <utility>

#include "host/exports/chains/storage.h"
#include "host/exports/chains/values.h"

namespace rowvane {

// A request for data or for a column. `indexes` contains the numbers in brackets, and is empty if there are
// none.
struct DataRequest {
    const ChainPart& object;
    RVInstance& report;
    std::span<const std::uint32_t> indexes = {};

    RVBuffer buffer() const {
        if (object.has(ChainPart::Delete)) return RVBuffer::Delete;
        return object.has(ChainPart::Filter) ? RVBuffer::Filter : RVBuffer::Primary;
    }
    // Returns the first and the last row in the brackets. A single row is both.
    std::pair<std::uint32_t, std::uint32_t> rows() const {
        const bool isColumn = object.has(ChainPart::Column | ChainPart::Computed);
        const std::size_t other = indexes.size() == 4 ? 2 : isColumn ? indexes.size() - 1 : 0;
        return {std::min(indexes[0], indexes[other]), std::max(indexes[0], indexes[other])};
    }
};

// Rows count from 0, and columns from 1. The last row and column are included.
struct DataRange {
    int firstRow = 0, lastRow = 0, firstColumn = 1, lastColumn = 1;
    int columns() const { return lastColumn - firstColumn + 1; }
};

// Returns whether the range contains a column whose values chains can't read or write.
bool hasBlobs(const RVInstance&, const DataRange&);

// These functions return 0 or an RVChainError.
int readData(const DataRequest&, RVFunctionValue&, ValueMemory&);
int writeData(const DataRequest&, const RVFunctionValue&);

}  // namespace rowvane
