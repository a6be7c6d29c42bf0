#pragma once

#include <string>

namespace rowvane {

// The reason why the last call without a control failed in this thread. rvGetMessageText returns it if it is
// called without a control.
inline std::u16string& lostMessage() {
    static thread_local std::u16string text;
    return text;
}

}  // namespace rowvane
