#pragma once

#include <utility>

#include "core/instance.h"
#include "core/instance_registry.h"

namespace rowvane {

// Sets a flag that lives in a control, and brings it back to what it was. Whoever is called meanwhile may end
// the control, and the flag with it, or only the owner of its rows: then the control lives on.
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
