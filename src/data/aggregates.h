#pragma once

#include <cstdint>
#include <span>

#include "core/instance.h"

namespace rowvane {

// The rows of one point of a graph, or of one cell of a crosstab. While an object of this class exists, the
// aggregates "for graph", "for object" and "for crosstab" of the report are computed from these rows.
// Otherwise, they are null.
class ObjectRows {
 public:
    // Row numbers start at 0 and can have any order. The span must stay valid as long as this object exists.
    ObjectRows(RVInstance&, std::span<const std::int32_t> rows);
    ~ObjectRows();
    ObjectRows(const ObjectRows&) = delete;
    ObjectRows& operator=(const ObjectRows&) = delete;

 private:
    const std::uint32_t id_;
    const RowsOfObject before_;
};

}  // namespace rowvane
