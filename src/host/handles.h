#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <unordered_map>

namespace rowvane {

// What programs hold by a number: it is looked up before every use, so that one that is gone harms nobody.
template <typename Held>
class Handles {
 public:
    template <typename Handle>
    Handle enter(std::shared_ptr<Held> held) {
        std::lock_guard lock(mutex_);
        held_.emplace(++last_, std::move(held));
        return reinterpret_cast<Handle>(last_);
    }
    // Null for one that was taken out.
    std::shared_ptr<Held> find(const void* handle) {
        std::lock_guard lock(mutex_);
        const auto found = held_.find(reinterpret_cast<std::uintptr_t>(handle));
        return found == held_.end() ? nullptr : found->second;
    }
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
