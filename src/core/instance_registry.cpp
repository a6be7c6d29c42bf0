#include "core/instance_registry.h"

#include "platform/live_numbers.h"

namespace rowvane {

static LiveNumbers<RVInstance>& instances() {
    static LiveNumbers<RVInstance> only;
    return only;
}

RVInstance* findInstance(std::uint32_t id) {
    return instances().find(id);
}
std::uint32_t enterInstance(RVInstance& instance) {
    return instances().enter(instance);
}
std::uint32_t lastInstance() {
    return instances().last();
}
void forgetInstance(std::uint32_t id) {
    instances().forget(id);
}

}  // namespace rowvane
