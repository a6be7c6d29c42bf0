#include "expr/aggregate.h"

#include <algorithm>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/evaluate.h"
#include "expr/page_layout.h"

namespace rowvane {

namespace {

constexpr std::size_t none = SIZE_MAX;

// The aggregates that are being computed, and those that wait for the result of a cycle, in the order in
// which they were started.
using Begun = std::vector<std::shared_ptr<RVAggregate>>;
Begun& begun() {
    thread_local Begun all;
    return all;
}

thread_local constinit AggregateRun* innermostRun = nullptr;

}  // namespace

// --- Results

bool RVAggregate::isReady(const RVExprEvalContext& context) {
    if (run_ != 0) {
        innermostRun->needed_ = std::min(innermostRun->needed_, run_);
        return false;
    }
    if (!context.table || (call.range == objectRows && context.instance.evaluation.objectRows.number == 0))
        return false;
    if (call.range >= 0) groupsOf(context.instance);
    if (call.range == pageRows) findShownRows(context.instance);
    if (source_ != sourceIn(context.instance)) bringUpToDate(context.instance);
    return run_ == 0;
}

void RVAggregate::bringUpToDate(const RVInstance& instance) {
    const Source source = sourceIn(instance);
    if (run_ != 0 || source == source_) return;
    const bool sameRows = source.selection == source_.selection && source.some == source_.some;
    const auto changed =
        sameRows ? instance.table->log.changedSince(source_.rows, source.rows) : std::nullopt;
    AggregateRun run(*this);
    computeAggregate(instance, *this, changed);
    source_ = source;
    run.finish();
}

RVAggregate::Source RVAggregate::sourceIn(const RVInstance& instance) const {
    const RVTableBlock& table = *instance.table;
    Source source{table.now(), instance.selectedRows.changes()};
    if (call.range == pageRows)
        source.some = static_cast<std::uint64_t>(table.firstVisibleRow) << 32 |
                      static_cast<std::uint32_t>(table.lastVisibleRow);
    if (call.range == objectRows) source.some = instance.evaluation.objectRows.number;
    return source;
}

std::size_t RVAggregate::placeOf(const RVExprEvalContext& context) const {
    if (everyRow && call.range == objectRows) {
        const auto rows = context.instance.evaluation.objectRows.rows;
        return static_cast<std::size_t>(std::ranges::find(rows, context.row) - rows.begin());
    }
    // A row before the first becomes a huge index, which callers treat as out of range.
    if (everyRow) return static_cast<std::size_t>(std::int64_t{context.row} - firstRow);
    if (groupStarts.empty()) return 0;
    auto next = std::ranges::upper_bound(groupStarts, context.row);
    return static_cast<std::size_t>(next - groupStarts.begin()) - 1;
}

// --- Cycles

AggregateRun::AggregateRun(RVAggregate& aggregate)
    : place_(begun().size() + 1), needed_(none), outer_(innermostRun) {
    begun().push_back(aggregate.shared_from_this());
    aggregate.run_ = place_;
    innermostRun = this;
}

AggregateRun::~AggregateRun() {
    innermostRun = outer_;
    if (isFinished_) return;
    for (std::size_t i = place_ - 1; i < begun().size(); ++i) {
        begun()[i]->run_ = 0;
        begun()[i]->source_ = {};
    }
    begun().resize(place_ - 1);
}

void AggregateRun::finish() {
    isFinished_ = true;
    if (needed_ < place_) {
        // Keep it open until the outer run knows whether the cycle includes further runs.
        outer_->needed_ = std::min(outer_->needed_, needed_);
        return;
    }
    for (std::size_t i = place_ - 1; i < begun().size(); ++i) {
        begun()[i]->run_ = 0;
        if (needed_ == place_) begun()[i]->results = {};
    }
    begun().resize(place_ - 1);
}

const AggregateRun* AggregateRun::innermost() {
    return innermostRun;
}

void AggregateRun::closeCircle(const AggregateRun* around) {
    if (innermostRun == around) return;
    const AggregateRun* first = innermostRun;
    while (first->outer_ != around) first = first->outer_;
    innermostRun->needed_ = std::min(innermostRun->needed_, first->place_);
}

void AggregateRun::giveUp() {
    if (innermostRun) closeCircle(innermostRun->outer_);
}

// --- Trees

void rvExprBindAggregates(RVInstance& instance, RVExprNode& tree) {
    for (auto& operand : tree.operands) rvExprBindAggregates(instance, operand);
    if (!tree || !isAggregate(tree.opcode) || tree.value.index() != 0) return;

    auto& known = instance.evaluation.aggregates;
    std::erase_if(known, [](const std::weak_ptr<RVAggregate>& aggregate) { return aggregate.expired(); });
    for (const std::weak_ptr<RVAggregate>& other : known) {
        std::shared_ptr<RVAggregate> aggregate = other.lock();
        if (!rvExprEqual(aggregate->call, tree)) continue;
        tree.value = std::move(aggregate);
        return;
    }
    auto aggregate = std::make_shared<RVAggregate>(tree);
    known.push_back(aggregate);
    tree.value = std::move(aggregate);
}

void bringAggregatesUpToDate(const RVInstance& instance) {
    groupsOf(instance);
    const auto known = instance.evaluation.aggregates;  // copied, because evaluating can add aggregates
    for (const std::weak_ptr<RVAggregate>& aggregate : known)
        if (auto inUse = aggregate.lock()) inUse->bringUpToDate(instance);
}

}  // namespace rowvane
