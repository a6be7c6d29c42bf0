#pragma once

#include <utility>

#include "core/instance.h"
#include "core/instance_registry.h"

namespace rowvane {

// Sets a flag that belongs to a control, and restores its previous value in the destructor. If the control
// was destroyed meanwhile, the destructor doesn't access the flag.
class ScopedFlag {
 public:
    ScopedFlag(const RVInstance& instance, bool& flag)
        : id_(instance.id), flag_(flag), before_(std::exchange(flag, true)) {}
    ~ScopedFlag() {
        if (findInstance(id_)) flag_ = before_;
    }
    ScopedFlag(const ScopedFlag&) = delete;
    ScopedFlag& operator=(const ScopedFlag&) = delete;

 private:
    const std::uint32_t id_;
    bool& flag_;
    const bool before_;
};

}  // namespace rowvane
