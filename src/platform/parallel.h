#pragma once

#include <cstddef>
#include <functional>

namespace rowvane {

// Calls work(0) to work(count - 1), in any order and on all cores, and returns when all have ended. An
// exception of one of them is thrown on. Starting threads takes a while: for work of a millisecond and more.
void inParallel(std::size_t count, const std::function<void(std::size_t)>& work);

// Calls make(0) to make(count - 1) on all cores, and meanwhile, in the thread of the caller, take() for each in
// its order, until one answers false. What wasn't taken yet is no more than `most`: make(i + most) may use the
// memory of make(i).
void inOrder(std::size_t count, std::size_t most, const std::function<void(std::size_t)>& make,
             const std::function<bool(std::size_t)>& take);

}  // namespace rowvane
