#include "platform/window/clipboard.h"

#include <utility>

#include "platform/window/window_state.h"

namespace rowvane {

void Clipboard::setBusy(bool busy) {
    windowThread().clipboardBusy = busy;
}

bool Clipboard::setText(std::u16string text) {
    WindowThread& thread = windowThread();
    if (thread.clipboardBusy) return false;
    thread.clipboard = std::move(text);
    return true;
}

std::optional<std::u16string> Clipboard::text() {
    WindowThread& thread = windowThread();
    return thread.clipboardBusy ? std::nullopt : thread.clipboard;
}

void Clipboard::clear() {
    if (!windowThread().clipboardBusy) windowThread().clipboard.reset();
}

}  // namespace rowvane
