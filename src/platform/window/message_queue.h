#pragma once

#include <cstdint>
#include <optional>

#include "platform/window/window.h"

// The message queue of the current thread, and timers.
namespace rowvane {

struct Message {
    WindowHandle window;  // null for messages to the thread
    unsigned message = 0;
    WParam wParam = 0;
    LParam lParam = 0;
    std::uint32_t time = 0;
};

bool postMessage(WindowHandle window, unsigned message, WParam wParam = 0, LParam lParam = 0);
// takeMessage returns WM_QUIT after all posted messages.
void postQuit(int exitCode);
// Takes the next message: first posted messages, then WM_QUIT, WM_PAINT, and WM_TIMER for timers that are
// due. Returns false if there is none. This function never waits.
bool takeMessage(Message& message);
LResult dispatchMessage(const Message& message);
// Takes and dispatches messages until the queue is empty. Returns false after WM_QUIT, which is posted again,
// so that outer message loops end, too.
bool dispatchMessages();
// Returns the time of the input that is being handled, in milliseconds with any starting point.
std::uint32_t messageTime();

// Sends WM_TIMER (wParam: id) repeatedly at this interval, while messages are taken. Replaces a timer with
// the same id.
void setTimer(WindowHandle window, std::uintptr_t id, std::uint32_t milliseconds);
bool killTimer(WindowHandle window, std::uintptr_t id);
// Returns the number of milliseconds until the next message if no new message is posted, or nullopt if there
// is no timer.
std::optional<std::uint32_t> idleTime();

}  // namespace rowvane
