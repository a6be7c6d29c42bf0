#pragma once

namespace rowvane {

// For what destructors draw, write or run: an error that they let out while another one is on its way would
// end the program. Nobody hears of this one, so where a result depends on the work, it has to remember that
// it failed.
template <typename Work>
void quietly(Work work) noexcept {
    try {
        work();
    } catch (...) {
    }
}

}  // namespace rowvane
