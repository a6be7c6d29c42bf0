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

// An aggregate in an expression, such as sum(qty for group 1). Equal calls in a definition share one object.
// It remembers which rows its results were computed from, and computes them again when they are read after a
// change.
struct RVAggregate : std::enable_shared_from_this<RVAggregate> {
    explicit RVAggregate(const RVExprNode& call) : call(call) {}

    // The function with its argument, its rows and its DISTINCT clause.
    const RVExprNode call;

    // Returns the result for the row of the context, or null if there is none. An aggregate that depends on
    // its own result has none.
    template <typename T>
    const T* resultFor(const RVExprEvalContext& context) {
        if (!isReady(context)) return nullptr;
        auto* values = std::get_if<std::vector<T>>(&results);
        std::size_t place = values ? placeOf(context) : 0;
        return values && place < values->size() ? &(*values)[place] : nullptr;
    }
    // Computes the results again if they are outdated.
    void bringUpToDate(const RVInstance&);

    // --- Results, stored by computeAggregate

    // The type depends on the function. Aggregates over decimals have decimal results, too.
    std::variant<std::monostate, std::vector<double>, std::vector<Decimal>, std::vector<DateTime>,
                 std::vector<std::optional<std::u16string>>>
        results;
    // The first row of each group if there is one result for each group; empty if there is a single result.
    std::vector<std::int32_t> groupStarts;
    // Running aggregates have one result for each row, beginning with `firstRow`.
    bool everyRow = false;
    std::int32_t firstRow = 0;
    // Intermediate results, with which a change of a few items doesn't require reading all rows again.
    std::shared_ptr<void> parts;

 private:
    friend class AggregateRun;

    // The state of the data from which the results were computed.
    struct Source {
        RowLog::Moment rows;
        std::uint64_t selection = 0;
        std::uint64_t some = 0;  // identifies the rows of a page or of an object

        bool operator==(const Source&) const = default;
    };

    bool isReady(const RVExprEvalContext&);
    Source sourceIn(const RVInstance&) const;
    std::size_t placeOf(const RVExprEvalContext&) const;

    Source source_;
    std::size_t run_ = 0;  // index of the active run, see AggregateRun
};

// An active computation of one aggregate. The aggregates that it depends on are computed inside it. If one of
// them depends on it in turn, no aggregate of this cycle has a result, whichever was read first.
class AggregateRun {
 public:
    explicit AggregateRun(RVAggregate&);
    ~AggregateRun();
    AggregateRun(const AggregateRun&) = delete;
    AggregateRun& operator=(const AggregateRun&) = delete;

    void finish();

    static const AggregateRun* innermost();
    // Reports that an expression depends on its own value. Its evaluation began inside the run `around`, or
    // outside of all runs if that is null.
    static void closeCircle(const AggregateRun* around);
    // Marks the innermost run as failed, because it needs a value that can't be computed.
    static void giveUp();

 private:
    friend RVAggregate;

    const std::size_t place_;
    std::size_t needed_;  // index of the outermost run that a value in this one depends on
    AggregateRun* const outer_;
    bool isFinished_ = false;
};

// Binds each aggregate of a new tree to its shared results.
void rvExprBindAggregates(RVInstance&, RVExprNode& tree);

// Computes all outdated aggregates. Call this before you temporarily replace the rows of a control.
void bringAggregatesUpToDate(const RVInstance&);

// Computes the results of an aggregate: all of them, or only what changes of items in `changedRows` affect.
// Implemented in data/.
void computeAggregate(const RVInstance&, RVAggregate&,
                      const std::optional<std::span<const std::int32_t>>& changedRows);

}  // namespace rowvane
