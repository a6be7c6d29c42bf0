#include "core/instance_registry.h"

#include <mutex>
#include <unordered_map>

namespace rowvane {

namespace {

// Controls of several threads live side by side.
struct Registry {
    std::mutex mutex;
    std::unordered_map<std::uint32_t, RVInstance*> instances;
    std::uint32_t last = 0;
};
Registry& registry() {
    static Registry only;
    return only;
}

}  // namespace

RVInstance* findInstance(std::uint32_t id) {
    std::lock_guard lock(registry().mutex);
    auto found = registry().instances.find(id);
    return found == registry().instances.end() ? nullptr : found->second;
}

std::uint32_t enterInstance(RVInstance& instance) {
    std::lock_guard lock(registry().mutex);
    while (++registry().last == 0 || !registry().instances.emplace(registry().last, &instance).second) {
    }
    return registry().last;
}

void forgetInstance(std::uint32_t id) {
    std::lock_guard lock(registry().mutex);
    registry().instances.erase(id);
}

}  // namespace rowvane
