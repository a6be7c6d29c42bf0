#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "core/generation.h"

namespace rowvane {

// Records changes of the rows that a control shows. Results that are computed from many rows, such as
// aggregates, store the state of the log, and compare it later to find out whether they are still valid.
class RowLog {
 public:
    struct Moment {
        std::uint64_t generation = 0;
        std::size_t items = 0;
        std::int32_t rowCount = 0;  // changes when rows are retrieved, which isn't recorded otherwise

        bool operator==(const Moment&) const = default;
    };

    std::uint64_t generation() const { return generation_; }
    Moment now(std::int32_t rowCount) const { return {generation_, rows_.size(), rowCount}; }
    // Returns the rows whose items have changed between two states. Returns nothing if there were other
    // changes, too.
    std::optional<std::span<const std::int32_t>> changedSince(Moment then, Moment now) const {
        if (then.generation != now.generation || then.rowCount != now.rowCount) return std::nullopt;
        return std::span(rows_).subspan(then.items);
    }

    void itemChanged(std::int32_t row) {
        constexpr std::size_t mostRows = 64;  // for more changes, computing everything again is faster
        if (rows_.size() == mostRows) return everythingChanged();
        rows_.push_back(row);
    }
    // Call this if rows, their order, their groups or the definition have changed.
    void everythingChanged() {
        generation_ = nextGeneration();
        rows_.clear();
    }

 private:
    std::uint64_t generation_ = nextGeneration();
    std::vector<std::int32_t> rows_;  // in the order of their changes
};

}  // namespace rowvane
