#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <unordered_map>

namespace rowvane {

// The numbers by which others know objects that may be gone when they come back. Objects of several threads live
// side by side.
template <class T>
class LiveNumbers {
 public:
    std::uint32_t enter(T& object) {
        std::lock_guard lock(mutex_);
        while (++last_ == 0 || !objects_.emplace(last_, &object).second) {
        }
        return last_;
    }

    void forget(std::uint32_t number) {
        std::lock_guard lock(mutex_);
        objects_.erase(number);
    }

    // The one that was given last; later ones are higher.
    std::uint32_t last() const { return last_; }

    // Null when it is gone.
    T* find(std::uint32_t number) {
        std::lock_guard lock(mutex_);
        const auto found = objects_.find(number);
        return found == objects_.end() ? nullptr : found->second;
    }

 private:
    std::mutex mutex_;
    std::unordered_map<std::uint32_t, T*> objects_;
    std::atomic<std::uint32_t> last_ = 0;
};

}  // namespace rowvane
