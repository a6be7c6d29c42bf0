#pragma once

#include <cstddef>
#include <functional>

namespace rowvane {

// Calls work(0) to work(count - 1), in any order and on all cores, and returns when all have ended. An
// exception of one of them is thrown on. Starting threads takes a while: for work of a millisecond and more.
void inParallel(std::size_t count, const std::function<void(std::size_t)>& work);

}  // namespace rowvane
