#pragma once

#include <cstdint>

#include "core/instance.h"

namespace rowvane {

// Sets the row for which attributes are evaluated. The destructor restores the previous row. No other code
// can change this row.
class AtRow {
 public:
    AtRow(RVInstance& instance, std::int32_t row) : AtRow(instance) { moveTo(row); }
    // For loops, which set each row with moveTo().
    explicit AtRow(RVInstance& instance) : instance_(instance), before_(instance.evaluation.row) {}
    ~AtRow() { moveTo(before_); }
    AtRow(const AtRow&) = delete;
    AtRow& operator=(const AtRow&) = delete;

    void moveTo(std::int32_t row) const { instance_.evaluation.row.value_ = row; }

 private:
    RVInstance& instance_;
    const std::int32_t before_;
};

}  // namespace rowvane
