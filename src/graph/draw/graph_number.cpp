#include "graph/draw/graph_number.h"

#include <mutex>
#include <unordered_map>

namespace rowvane {

namespace {

// Graphs of several threads live side by side.
struct Registry {
    std::mutex mutex;
    std::unordered_map<std::uint32_t, ShownGraph*> graphs;
    std::uint32_t last = 0;
};
Registry& registry() {
    static Registry only;
    return only;
}

}  // namespace

std::uint32_t GraphNumber::of(ShownGraph& graph) {
    if (value_ != 0) return value_;
    std::lock_guard lock(registry().mutex);
    while (++registry().last == 0 || !registry().graphs.emplace(registry().last, &graph).second) {
    }
    return value_ = registry().last;
}

GraphNumber::~GraphNumber() {
    if (value_ == 0) return;
    std::lock_guard lock(registry().mutex);
    registry().graphs.erase(value_);
}

ShownGraph* findGraph(std::uint32_t number) {
    std::lock_guard lock(registry().mutex);
    const auto found = registry().graphs.find(number);
    return found == registry().graphs.end() ? nullptr : found->second;
}

}  // namespace rowvane
