#include "platform/window/clipboard.h"

#include <utility>

#include "platform/window/window_state.h"

namespace rowvane {

namespace {

void notifyDesktop() {
    if (Desktop* desktop = windowThread().desktop) desktop->copied();
}

}  // namespace

void Clipboard::setText(std::u16string text) {
    WindowThread& thread = windowThread();
    thread.clipboard = std::move(text);
    thread.clipboardPicture.reset();
    notifyDesktop();
}

void Clipboard::setPicture(Image picture) {
    WindowThread& thread = windowThread();
    thread.clipboardPicture = std::move(picture);
    thread.clipboard.reset();
    notifyDesktop();
}

std::optional<Image> Clipboard::picture() {
    return windowThread().clipboardPicture;
}

std::optional<std::u16string> Clipboard::text() {
    return windowThread().clipboard;
}

void Clipboard::clear() {
    WindowThread& thread = windowThread();
    thread.clipboard.reset();
    thread.clipboardPicture.reset();
}

}  // namespace rowvane
