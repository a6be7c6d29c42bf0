#pragma once

#include <cstdint>

namespace rowvane {

class RVInstance;

// The live instance with this number (RVInstance::id), or null when it is gone. Whoever calls to the outside
// keeps the number and looks the instance up again where work must not go on without it.
RVInstance* findInstance(std::uint32_t id);

// Thrown by calls to the outside when the instance went away under them. Only entry points of the library
// catch it. What is unwound on the way must not touch the instance.
struct InstanceDestroyed {
    std::uint32_t id;
};

// The number of the youngest: all that lived before have lower ones.
std::uint32_t lastInstance();

// --- For RVInstance and its end
std::uint32_t enterInstance(RVInstance&);
void forgetInstance(std::uint32_t id);

}  // namespace rowvane
