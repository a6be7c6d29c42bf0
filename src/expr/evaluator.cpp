#include "expr/evaluator.h"

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "expr/field_reference.h"

namespace rowvane {

namespace {

thread_local constinit ReferredExpression* innermost = nullptr;

}  // namespace

RVExprEvalContext::RVExprEvalContext(const RVInstance& instance, std::int32_t row)
    : instance(instance), table(instance.table.get()) {
    moveTo(row);
}

RVExprEvalContext::RVExprEvalContext(const RVInstance& instance, const RVRowRecord& hidden)
    : instance(instance), table(instance.table.get()), row(-1), record_(&hidden) {}

void RVExprEvalContext::moveTo(std::int32_t next) {
    row = next;
    record_ = recordAt(next);
}

const RVRowRecord* RVExprEvalContext::recordAt(std::int32_t index) const {
    return table ? table->row(index) : nullptr;
}

ReferredExpression::ReferredExpression(const RVExprNode& reference, const RVExprEvalContext& context)
    : instance_(&context.instance), row_(context.row) {
    const RVExprRoot* root = reference.field().find(context.instance);
    if (!root || !root->tree) return;
    tree_ = root->tree.get();
    enter(tree_->height);
}

ReferredExpression::ReferredExpression(const RVExprNode& tree, const RVExprEvalContext& context,
                                       int stackShare)
    : tree_(&tree), instance_(&context.instance), row_(context.row) {
    enter(stackShare);
}

void ReferredExpression::enter(int stackShare) {
    stack_ = stackShare + (innermost ? innermost->stack_ : 0);
    if (stack_ > RVExprNode::maxHeight) return AggregateRun::giveUp();
    for (auto* active = innermost; active; active = active->outer_)
        if (active->tree_ == tree_ && active->row_ == row_ && active->instance_ == instance_)
            return AggregateRun::closeCircle(active->run_);
    outer_ = innermost;
    innermost = this;
    entered_ = true;
}

ReferredExpression::~ReferredExpression() {
    if (entered_) innermost = outer_;
}

}  // namespace rowvane
