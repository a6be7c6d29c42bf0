#include "platform/window/clipboard.h"

#include <utility>

#include "platform/window/window_state.h"

namespace rowvane {

namespace {

void tellDesktop() {
    if (Desktop* desktop = windowThread().desktop) desktop->copied();
}

}  // namespace

void Clipboard::setBusy(bool busy) {
    windowThread().clipboardBusy = busy;
}

bool Clipboard::setText(std::u16string text) {
    WindowThread& thread = windowThread();
    if (thread.clipboardBusy) return false;
    thread.clipboard = std::move(text);
    thread.clipboardPicture.reset();
    tellDesktop();
    return true;
}

bool Clipboard::setPicture(Image picture) {
    WindowThread& thread = windowThread();
    if (thread.clipboardBusy) return false;
    thread.clipboardPicture = std::move(picture);
    thread.clipboard.reset();
    tellDesktop();
    return true;
}

std::optional<Image> Clipboard::picture() {
    WindowThread& thread = windowThread();
    return thread.clipboardBusy ? std::nullopt : thread.clipboardPicture;
}

std::optional<std::u16string> Clipboard::text() {
    WindowThread& thread = windowThread();
    return thread.clipboardBusy ? std::nullopt : thread.clipboard;
}

void Clipboard::clear() {
    WindowThread& thread = windowThread();
    if (thread.clipboardBusy) return;
    thread.clipboard.reset();
    thread.clipboardPicture.reset();
}

}  // namespace rowvane
