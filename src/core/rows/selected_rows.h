#pragma once

#include <cstddef>
#include <cstdint>
#include <unordered_set>

namespace rowvane {

// The ids of the rows that the user or the host program has selected.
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
    // Increases with each change. Results that depend on the selection compare it.
    std::uint64_t changes() const { return changes_; }

 private:
    std::unordered_set<std::uint32_t> ids_;
    std::uint64_t changes_ = 0;
};

}  // namespace rowvane
