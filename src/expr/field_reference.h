#pragma once

#include <cstdint>
#include <string>

#include "core/instance.h"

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

}  // namespace rowvane
