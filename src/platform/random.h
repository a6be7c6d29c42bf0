#pragma once

#include <cstdint>
#include <random>

namespace rowvane {

// Whole numbers from 0 to 32767 without a pattern that people would notice; the same seed gives the same
// numbers.
class Random {
 public:
    void seed(std::uint32_t value) { generator_.seed(value); }
    int next() { return static_cast<int>(generator_() >> 16); }

 private:
    std::minstd_rand generator_;  // 31 bits, the upper ones are the better ones
};

// The numbers that expressions draw from. Each thread has its own.
inline Random& randomNumbers() {
    thread_local Random numbers;
    return numbers;
}

}  // namespace rowvane
