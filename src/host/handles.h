#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <unordered_map>

namespace rowvane {

// The objects to which host programs have handles. A handle is a number that is looked up before each use, so
// that an invalid one does no harm.
template <typename Held>
class Handles {
 public:
    template <typename Handle>
    Handle enter(std::shared_ptr<Held> held) {
        std::lock_guard lock(mutex_);
        held_.emplace(++last_, std::move(held));
        return reinterpret_cast<Handle>(last_);
    }
    // Returns null if the handle is no longer valid.
    std::shared_ptr<Held> find(const void* handle) {
        std::lock_guard lock(mutex_);
        const auto found = held_.find(reinterpret_cast<std::uintptr_t>(handle));
        return found == held_.end() ? nullptr : found->second;
    }
    // Removes an object and returns it, or null if the handle is no longer valid.
    std::shared_ptr<Held> take(const void* handle) {
        std::lock_guard lock(mutex_);
        auto node = held_.extract(reinterpret_cast<std::uintptr_t>(handle));
        return node ? std::move(node.mapped()) : nullptr;
    }

 private:
    std::mutex mutex_;
    std::unordered_map<std::uintptr_t, std::shared_ptr<Held>> held_;
    std::uintptr_t last_ = 0;
};

}  // namespace rowvane
