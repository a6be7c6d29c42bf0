#pragma once

namespace rowvane {

// Calls a function and ignores exceptions. For destructors: an exception that leaves them could terminate the
// program. If a result depends on this work, the function must store that it has failed.
template <typename Work>
void quietly(Work work) noexcept {
    try {
        work();
    } catch (...) {
    }
}

}  // namespace rowvane
