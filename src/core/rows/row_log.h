#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "core/generation.h"

namespace rowvane {

// What happened to the rows that a control shows, for results that are computed from many of them: each
// remembers the moment up to which it knows the rows, and finds out for itself whether it still holds.
class RowLog {
 public:
    struct Moment {
        std::uint64_t generation = 0;
        std::size_t items = 0;
        std::int32_t rowCount = 0;  // rows that arrive from the database say nothing else

        bool operator==(const Moment&) const = default;
    };

    std::uint64_t generation() const { return generation_; }
    Moment now(std::int32_t rowCount) const { return {generation_, rows_.size(), rowCount}; }
    // The rows whose items changed between then and now; none when more than that happened.
    std::optional<std::span<const std::int32_t>> changedSince(Moment then, Moment now) const {
        if (then.generation != now.generation || then.rowCount != now.rowCount) return std::nullopt;
        return std::span(rows_).subspan(then.items);
    }

    void itemChanged(std::int32_t row) {
        constexpr std::size_t mostRows = 64;  // behind them it is quicker to look at all again
        if (rows_.size() == mostRows) return everythingChanged();
        rows_.push_back(row);
    }
    // Other rows, another order, other groups, another definition.
    void everythingChanged() {
        generation_ = nextGeneration();
        rows_.clear();
    }

 private:
    std::uint64_t generation_ = nextGeneration();
    std::vector<std::int32_t> rows_;  // in the order of their changes
};

}  // namespace rowvane
