#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <utility>

#include "host/exports/chains/storage.h"
#include "host/exports/chains/values.h"

namespace rowvane {

// What a link on data or a column is about: the indexes in the brackets; none without brackets.
struct DataRequest {
    const ChainPart& object;
    RVInstance& report;
    std::span<const std::uint32_t> indexes = {};

    RVBuffer buffer() const {
        if (object.has(ChainPart::Delete)) return RVBuffer::Delete;
        return object.has(ChainPart::Filter) ? RVBuffer::Filter : RVBuffer::Primary;
    }
    // The two rows in the brackets, the smaller first; a single one twice.
    std::pair<std::uint32_t, std::uint32_t> rows() const {
        const bool isColumn = object.has(ChainPart::Column | ChainPart::Computed);
        const std::size_t other = indexes.size() == 4 ? 2 : isColumn ? indexes.size() - 1 : 0;
        return {std::min(indexes[0], indexes[other]), std::max(indexes[0], indexes[other])};
    }
};

// Rows from 0, columns from 1; the last ones belong to it.
struct DataRange {
    int firstRow = 0, lastRow = 0, firstColumn = 1, lastColumn = 1;
    int columns() const { return lastColumn - firstColumn + 1; }
};

// Whether it holds a column whose values no chain reads or writes.
bool hasBlobs(const RVInstance&, const DataRange&);

// All answer 0 or an RVChainError.
int readData(const DataRequest&, RVFunctionValue&, ValueMemory&);
int writeData(const DataRequest&, const RVFunctionValue&);

}  // namespace rowvane
