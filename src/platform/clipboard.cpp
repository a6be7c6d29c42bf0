#include "platform/clipboard.h"

#include <mutex>
#include <utility>

namespace rowvane {

namespace {

struct State {
    std::mutex mutex;
    std::optional<std::u16string> text;
    bool busy = false;
};

State& state() {
    static State state;
    return state;
}

}  // namespace

void Clipboard::setBusy(bool busy) {
    std::lock_guard lock(state().mutex);
    state().busy = busy;
}

bool Clipboard::setText(std::u16string text) {
    std::lock_guard lock(state().mutex);
    if (state().busy) return false;
    state().text = std::move(text);
    return true;
}

std::optional<std::u16string> Clipboard::text() {
    std::lock_guard lock(state().mutex);
    return state().busy ? std::nullopt : state().text;
}

void Clipboard::clear() {
    std::lock_guard lock(state().mutex);
    if (!state().busy) state().text.reset();
}

}  // namespace rowvane
