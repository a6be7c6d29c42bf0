#pragma once

#include <atomic>
#include <cstdint>

namespace rowvane {

// Returns a number that was never returned before. Caches store such a number to detect that their source has
// changed.
inline std::uint64_t nextGeneration() {
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
}

}  // namespace rowvane
