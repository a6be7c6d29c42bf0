/*
 * Hands out the messages of the current thread one at a time and sends them to their windows.
 * Posting, quitting and setting a timer only change the shared WindowThread state and wake the
 * desktop; takeMessage later picks what comes next. It makes WM_PAINT and WM_TIMER on demand, from
 * the update state and the due times, so neither piles up in the queue while a thread is slow.
 */
#include "platform/window/message_queue.h"

#include <algorithm>
#include <utility>

#include "platform/clock.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_state.h"

namespace rowvane {

void wakeDesktop() {
    if (Desktop* desktop = windowThread().desktop) desktop->messageWaits();
}

bool postMessage(WindowHandle window, unsigned message, WParam wParam, LParam lParam) {
    if (window && !isWindow(window)) return false;
    windowThread().queue.push_back({window, message, wParam, lParam, systemClock().ticks()});
    wakeDesktop();
    return true;
}

void postQuit(int exitCode) {
    windowThread().quit = exitCode;
    wakeDesktop();
}

namespace {

// The signed difference stays right when the 32-bit tick counter wraps. With now = 0xFFFFFFFB and
// due = 5, now - due is 0xFFFFFFF6, which is -10, so the timer isn't due yet.
bool isDue(const Timer& timer, std::uint32_t now) {
    return static_cast<std::int32_t>(now - timer.due) >= 0;
}

}  // namespace

bool takeMessage(Message& message) {
    if (Desktop* desktop = windowThread().desktop) desktop->pump();
    WindowThread& thread = windowThread();
    std::uint32_t now = systemClock().ticks();
    // busySince stays fixed until a call finds nothing. Timers are compared with it, not with
    // `now`, so a rearmed timer can't fire twice in one run, and dispatchMessages ends even if
    // handling takes longer than the interval.
    if (!thread.busySince) thread.busySince = now;
    while (!thread.queue.empty()) {
        message = thread.queue.front();
        thread.queue.pop_front();
        // A window can be destroyed after a message was posted to it; such messages are dropped
        // here.
        if (!message.window || isWindow(message.window)) return true;
    }
    if (thread.quit) {
        // The exchange clears the request, so each one yields a single WM_QUIT.
        message = {{}, WM_QUIT, static_cast<WParam>(*std::exchange(thread.quit, std::nullopt)), 0, now};
        return true;
    }
    if (WindowHandle invalid = nextToPaint()) {
        message = {invalid, WM_PAINT, 0, 0, now};
        return true;
    }
    for (Timer& timer : thread.timers) {
        if (!isDue(timer, *thread.busySince)) continue;
        timer.due = now + timer.interval;  // missed intervals are skipped
        message = {timer.window, WM_TIMER, timer.id, 0, now};
        return true;
    }
    thread.busySince.reset();
    return false;
}

LResult dispatchMessage(const Message& message) {
    // This timer belongs to the scroll bars, and its message never reaches the window procedure.
    if (message.message == WM_TIMER && message.wParam == scrollTimer) return repeatScroll(), 0;
    Window* window = findWindow(message.window);
    // Comparing this count after the call shows whether the procedure has validated the window.
    // The window is looked up again then, because the procedure may have destroyed it.
    unsigned validations = window ? window->validations : 0;
    LResult result = sendMessage(message.window, message.message, message.wParam, message.lParam);
    // If a procedure ignores WM_PAINT, it would receive the message again and again.
    window = findWindow(message.window);
    if (message.message == WM_PAINT && window && window->validations == validations)
        validateWindow(message.window);
    return result;
}

bool dispatchMessages() {
    Message message;
    while (takeMessage(message)) {
        if (message.message == WM_QUIT) {
            postQuit(static_cast<int>(message.wParam));
            return false;
        }
        dispatchMessage(message);
    }
    return true;
}

std::uint32_t messageTime() {
    return windowThread().messageTime;
}

void setTimer(WindowHandle window, std::uintptr_t id, std::uint32_t milliseconds) {
    if (!isWindow(window)) return;
    killTimer(window, id);
    // Shorter intervals aren't supported.
    milliseconds = std::clamp(milliseconds, 10u, 0x7FFFFFFFu);
    // The upper limit of the interval is the longest distance that the signed comparison in isDue
    // can represent.
    windowThread().timers.push_back({window, id, milliseconds, systemClock().ticks() + milliseconds});
    wakeDesktop();
}

std::optional<std::uint32_t> idleTime() {
    const WindowThread& thread = windowThread();
    if (!thread.queue.empty() || thread.quit || nextToPaint()) return 0;
    const std::uint32_t now = systemClock().ticks();
    std::optional<std::uint32_t> soonest;
    for (const Timer& timer : thread.timers) {
        // An overdue timer must give 0, since the unsigned subtraction would wrap to a huge wait.
        // With due = 1200 and now = 1150, the rest is 50.
        const std::uint32_t rest = isDue(timer, now) ? 0 : timer.due - now;
        soonest = std::min(soonest.value_or(rest), rest);
    }
    return soonest;
}

bool killTimer(WindowHandle window, std::uintptr_t id) {
    return std::erase_if(windowThread().timers,
                         [&](const Timer& timer) { return timer.window == window && timer.id == id; }) > 0;
}

}  // namespace rowvane
