#pragma once

#include <cstdint>

#include "core/instance.h"

namespace rowvane {

// Attributes are evaluated for this row as long as it lives, afterwards for the one before. Nobody else says
// for which row they are.
class AtRow {
 public:
    AtRow(RVInstance& instance, std::int32_t row) : AtRow(instance) { moveTo(row); }
    // For loops, which name their rows by moveTo().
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
