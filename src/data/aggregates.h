#pragma once

#include <cstdint>
#include <span>

#include "core/instance.h"

namespace rowvane {

// The rows of one point of a graph, or of one cell of a crosstab. While it lives, aggregates of the report
// "for graph", "for object" and "for crosstab" run over these rows. At any other time they are null.
class ObjectRows {
 public:
    // Row numbers from 0, in any order; they have to live as long.
    ObjectRows(RVInstance&, std::span<const std::int32_t> rows);
    ~ObjectRows();
    ObjectRows(const ObjectRows&) = delete;
    ObjectRows& operator=(const ObjectRows&) = delete;

 private:
    const std::uint32_t id_;
    const RowsOfObject before_;
};

}  // namespace rowvane
