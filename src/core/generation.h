#pragma once

#include <atomic>
#include <cstdint>

namespace rowvane {

// A number that nobody got before: who remembers something by it can't take one thing for another.
inline std::uint64_t nextGeneration() {
    static std::atomic<std::uint64_t> last = 0;
    return ++last;
}

}  // namespace rowvane
