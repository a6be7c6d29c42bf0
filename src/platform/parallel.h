#pragma once

#include <cstddef>
#include <functional>

namespace rowvane {

// Calls work(0) to work(count - 1) on all cores, in any order. Returns when all calls have ended, and
// rethrows an exception of one of them. Starting threads takes time, so use this only for work that takes at
// least a millisecond.
void inParallel(std::size_t count, const std::function<void(std::size_t)>& work);

// Calls make(0) to make(count - 1) on all cores. At the same time, calls take() for each finished number, in
// order and on the thread of the caller, until it returns false. At most `most` results exist at the same
// time, so make(i + most) can reuse the memory of make(i).
void inOrder(std::size_t count, std::size_t most, const std::function<void(std::size_t)>& make,
             const std::function<bool(std::size_t)>& take);

}  // namespace rowvane
