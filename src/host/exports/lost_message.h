#pragma once

#include <string>

namespace rowvane {

// Why the last call without a control failed in this thread, for rvGetMessageText without one.
inline std::u16string& lostMessage() {
    static thread_local std::u16string text;
    return text;
}

}  // namespace rowvane
