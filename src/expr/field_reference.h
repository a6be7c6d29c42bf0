#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "core/attributes/expr_root.h"
#include "core/instance.h"
#include "expr/node.h"

namespace rowvane {

// A reference to a computed field. It is looked up by its name, and again only if names have changed.
class RVFieldReference {
 public:
    explicit RVFieldReference(std::u16string name) : name(std::move(name)) {}

    // Returns the expression of the field, or null if the field no longer exists.
    const RVExprRoot* find(const RVInstance& instance) const {
        if (generation_ != instance.namesGeneration) {
            field_ = instance.findObject(name);
            generation_ = instance.namesGeneration;
        }
        return field_ ? field_->computedValue() : nullptr;
    }

    const std::u16string name;  // lower case

 private:
    mutable const RVGob* field_ = nullptr;
    mutable std::uint64_t generation_ = 0;
};

// Calls visit(node) for the nodes of an expression, and for those of the computed fields that it reads. Skips
// the expressions in `seen`, and adds the visited ones to it.
template <typename Visit>
void visitWithFields(const RVExprRoot& expression, const RVInstance& instance,
                     std::set<const RVExprRoot*>& seen, const Visit& visit) {
    if (!expression.tree || !seen.insert(&expression).second) return;
    visitNodes(*expression.tree, [&](const RVExprNode& node) {
        visit(node);
        if (infoOf(node.opcode).layout == NodeLayout::Computed)
            if (const RVExprRoot* field = node.field().find(instance))
                visitWithFields(*field, instance, seen, visit);
        return true;
    });
}

}  // namespace rowvane
