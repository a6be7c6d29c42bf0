#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;

// Returns the instance with this id (RVInstance::id), or null if it was destroyed. After calls to the host
// program, code that must not continue without the instance checks this.
RVInstance* findInstance(std::uint32_t id);

// Thrown after calls to the host program if the instance was destroyed meanwhile. Only the entry points of
// the library catch it.
struct InstanceDestroyed {
    std::uint32_t id;
};

// Returns the id of the newest instance. Older instances have lower ids.
std::uint32_t lastInstance();

// --- For the constructor and destructor of RVInstance
std::uint32_t enterInstance(RVInstance&);
void forgetInstance(std::uint32_t id);

}  // namespace rowvane
