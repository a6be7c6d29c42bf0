#include "expr/aggregate.h"

#include <algorithm>

#include "core/instance.h"

namespace rowvane {

std::size_t RVAggregate::placeOf(std::int32_t row) const {
    // A row before the first wraps to a place that no list reaches.
    if (everyRow) return static_cast<std::size_t>(static_cast<std::int64_t>(row) - firstRow);
    if (!groupStarts) return 0;
    auto next = std::ranges::upper_bound(*groupStarts, row);
    return static_cast<std::size_t>(next - groupStarts->begin()) - 1;
}

std::vector<std::shared_ptr<RVAggregate>> aggregatesInUse(RVInstance& instance) {
    std::vector<std::shared_ptr<RVAggregate>> live;
    std::erase_if(instance.evaluation.aggregates, [&live](const std::weak_ptr<RVAggregate>& known) {
        auto aggregate = known.lock();
        if (aggregate) live.push_back(std::move(aggregate));
        return known.expired();
    });
    return live;
}

void rvExprBindAggregates(RVInstance& instance, RVExprNode& tree) {
    for (auto& operand : tree.operands) rvExprBindAggregates(instance, operand);
    if (!tree || !isAggregate(tree.opcode) || tree.value.index() != 0) return;

    std::shared_ptr<RVAggregate> aggregate;
    // What runs over the rows of one object is that object's own.
    if (tree.range != objectRows)
        for (auto& known : aggregatesInUse(instance))
            if (rvExprEqual(known->call, tree)) aggregate = known;
    if (!aggregate) {
        aggregate = std::make_shared<RVAggregate>();
        aggregate->call = tree;
        instance.evaluation.aggregates.push_back(aggregate);
        instance.evaluation.aggregatesStale = true;
    }
    tree.value = std::move(aggregate);
}

}  // namespace rowvane
