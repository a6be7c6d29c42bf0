#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <unordered_map>

namespace rowvane {

// Assigns numbers to objects, so that other code can check whether an object still exists. Can be used by
// several threads.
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

    // Returns the last assigned number. Later numbers are greater.
    std::uint32_t last() const { return last_; }

    // Returns null if the object no longer exists.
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
