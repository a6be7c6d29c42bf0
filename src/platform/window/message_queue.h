#pragma once

#include <cstdint>
#include <optional>

#include "platform/window/window.h"

// Messages that wait until the thread takes them, and timers.
namespace rowvane {

struct Message {
    WindowHandle window;  // none: for the thread
    unsigned message = 0;
    WParam wParam = 0;
    LParam lParam = 0;
    std::uint32_t time = 0;
};

bool postMessage(WindowHandle window, unsigned message, WParam wParam = 0, LParam lParam = 0);
// Comes out of the queue as WM_QUIT when all posted messages are through.
void postQuit(int exitCode);
// Takes the next message: posted ones first, then WM_QUIT, paints and timers that are due. False when there
// is none; nothing here ever waits.
bool takeMessage(Message& message);
LResult dispatchMessage(const Message& message);
// Takes and dispatches until the queue is empty. False when WM_QUIT came: it is posted again for the caller's
// caller.
bool dispatchMessages();
// When people did what is being handled, in milliseconds from any start.
std::uint32_t messageTime();

// A timer sends WM_TIMER (wParam: id) every so many milliseconds of the system clock, when messages are
// taken. Another one with the same id replaces it.
void setTimer(WindowHandle window, std::uintptr_t id, std::uint32_t milliseconds);
bool killTimer(WindowHandle window, std::uintptr_t id);
// How many milliseconds takeMessage has nothing to do, unless something new comes; none when it would never
// have.
std::optional<std::uint32_t> idleTime();

}  // namespace rowvane
