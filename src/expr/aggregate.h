#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "expr/node.h"

namespace rowvane {

class RVInstance;

// An aggregate that expressions ask for, as in sum(qty for group 1). Equal calls of a definition share one.
// The data engine writes the results, expressions read the one for their row.
struct RVAggregate {
    // The function with its argument, its rows and its DISTINCT clause.
    RVExprNode call;

    // By the type of the function; numbers of an aggregate over decimals are decimals too.
    std::variant<std::monostate, std::vector<double>, std::vector<RVDecimal>, std::vector<RVDateTime>,
                 std::vector<std::optional<std::u16string>>>
        results;
    // The first row of each group, for a result per group; none for a single result.
    std::shared_ptr<const std::vector<std::int32_t>> groupStarts;
    // Running sums have a result for every row from this one.
    bool everyRow = false;
    std::int32_t firstRow = 0;

    // The result that holds for a row; null when there is none.
    template <typename T>
    const T* resultFor(std::int32_t row) const {
        auto* values = std::get_if<std::vector<T>>(&results);
        std::size_t place = values ? placeOf(row) : 0;
        return values && place < values->size() ? &(*values)[place] : nullptr;
    }

 private:
    std::size_t placeOf(std::int32_t row) const;
};

// Gives every aggregate of a new tree its results, which are computed when they are next asked for.
void rvExprBindAggregates(RVInstance&, RVExprNode& tree);

// The aggregates that expressions still hold.
std::vector<std::shared_ptr<RVAggregate>> aggregatesInUse(RVInstance&);

// Computes all aggregates anew and clears RVInstance::aggregatesStale. Implemented in data/.
void rvAggregatesRecalcNow(RVInstance&);
// The same for those over the rows of a page, when others can be seen.
void rvPageAggregatesRecalc(RVInstance&);

}  // namespace rowvane
