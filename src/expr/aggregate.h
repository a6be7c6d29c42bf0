#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

#include "core/rows/row_log.h"
#include "expr/node.h"

namespace rowvane {

class RVExprEvalContext;
class RVInstance;

// An aggregate that expressions ask for, as in sum(qty for group 1). Equal calls of a definition share one.
// It knows from which rows its results were computed, and computes them when they are read and no longer
// hold.
struct RVAggregate : std::enable_shared_from_this<RVAggregate> {
    explicit RVAggregate(const RVExprNode& call) : call(call) {}

    // The function with its argument, its rows and its DISTINCT clause.
    const RVExprNode call;

    // The result for the row of the context; null when there is none. An aggregate that needs its own result
    // has none.
    template <typename T>
    const T* resultFor(const RVExprEvalContext& context) {
        if (!isReady(context)) return nullptr;
        auto* values = std::get_if<std::vector<T>>(&results);
        std::size_t place = values ? placeOf(context) : 0;
        return values && place < values->size() ? &(*values)[place] : nullptr;
    }
    // Computes what doesn't hold any more.
    void bringUpToDate(const RVInstance&);

    // --- What computeAggregate leaves here

    // By the type of the function; numbers of an aggregate over decimals are decimals too.
    std::variant<std::monostate, std::vector<double>, std::vector<Decimal>, std::vector<DateTime>,
                 std::vector<std::optional<std::u16string>>>
        results;
    // The first row of each group, for a result per group; empty for a single result.
    std::vector<std::int32_t> groupStarts;
    // Running sums have a result for every row from this one.
    bool everyRow = false;
    std::int32_t firstRow = 0;
    // What it needs to take in the change of an item without a look at all rows.
    std::shared_ptr<void> parts;

 private:
    friend class AggregateRun;

    // What results are computed from.
    struct Source {
        RowLog::Moment rows;
        std::uint64_t selection = 0;
        std::uint64_t some = 0;  // which rows of a page or of an object

        bool operator==(const Source&) const = default;
    };

    bool isReady(const RVExprEvalContext&);
    Source sourceIn(const RVInstance&) const;
    std::size_t placeOf(const RVExprEvalContext&) const;

    Source source_;
    std::size_t run_ = 0;  // see AggregateRun
};

// The computation of one aggregate. Those that it needs are computed inside it. When one of them needs it in
// turn, all in this circle have no result, whichever was asked for first.
class AggregateRun {
 public:
    explicit AggregateRun(RVAggregate&);
    ~AggregateRun();
    AggregateRun(const AggregateRun&) = delete;
    AggregateRun& operator=(const AggregateRun&) = delete;

    void finish();

    static const AggregateRun* innermost();
    // An expression needs its own value, whose evaluation began inside the run `around` or outside of all.
    static void closeCircle(const AggregateRun* around);
    // The innermost needs what can't be had.
    static void giveUp();

 private:
    friend RVAggregate;

    const std::size_t place_;
    std::size_t needed_;  // the first run that a value in this one needs
    AggregateRun* const outer_;
    bool isFinished_ = false;
};

// Gives every aggregate of a new tree its results, which are computed when they are asked for.
void rvExprBindAggregates(RVInstance&, RVExprNode& tree);

// Computes all that don't hold any more: for whoever puts other rows in the place of those that are shown.
void bringAggregatesUpToDate(const RVInstance&);

// Computes the results of an aggregate, anew or after changes of the items on a few rows. Implemented in
// data/.
void computeAggregate(const RVInstance&, RVAggregate&,
                      const std::optional<std::span<const std::int32_t>>& changedRows);

}  // namespace rowvane
