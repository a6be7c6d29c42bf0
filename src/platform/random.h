#pragma once

#include <cstdint>
#include <random>

namespace rowvane {

// Generates random numbers from 0 to 32767. The same seed gives the same numbers. The quality is sufficient
// for reports, but not for cryptography.
class Random {
 public:
    void seed(std::uint32_t value) { generator_.seed(value); }
    int next() { return static_cast<int>(generator_() >> 16); }

 private:
    std::minstd_rand generator_;  // has 31 bits, of which the upper ones are more random
};

// The generator for expressions. Each thread has its own.
inline Random& randomNumbers() {
    thread_local Random numbers;
    return numbers;
}

}  // namespace rowvane
