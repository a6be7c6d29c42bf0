#pragma once

#include <cstdint>
#include <string>

#include "core/instance.h"

namespace rowvane {

// A computed field that an expression refers to. It is found by name once and again only after names have
// changed.
class RVFieldReference {
 public:
    explicit RVFieldReference(std::u16string name) : name(std::move(name)) {}

    // The field's expression; null when there is no such field any more.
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
