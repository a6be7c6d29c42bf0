#pragma once

#include <cstddef>
#include <cstdint>
#include <unordered_set>

namespace rowvane {

// The rows that people or programs chose, by row id.
class SelectedRows {
 public:
    bool contains(std::uint32_t id) const { return ids_.contains(id); }
    bool empty() const { return ids_.empty(); }

    void insert(std::uint32_t id) { changes_ += ids_.insert(id).second; }
    void erase(std::uint32_t id) { changes_ += ids_.erase(id); }
    void clear() {
        changes_ += ids_.size();
        ids_.clear();
    }
    // Grows with every change: who computed something from the selection compares it.
    std::uint64_t changes() const { return changes_; }

 private:
    std::unordered_set<std::uint32_t> ids_;
    std::uint64_t changes_ = 0;
};

}  // namespace rowvane
