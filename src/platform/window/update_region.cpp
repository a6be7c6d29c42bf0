#include "platform/window/update_region.h"

#include <utility>

#include "platform/window/window_messages.h"
#include "platform/window/window_state.h"

namespace rowvane {

void invalidateWindow(WindowHandle window, Erase erase) {
    Size size = clientSize(window);
    invalidateRect(window, {0, 0, size.width, size.height}, erase);
}

void invalidateRect(WindowHandle handle, const Rect& area, Erase erase) {
    Window* window = findWindow(handle);
    if (!window || !window->redraw || !isWindowVisible(handle)) return;
    Size size = clientSize(handle);
    Rect inside = intersect(area, {0, 0, size.width, size.height});
    if (inside.isEmpty()) return;
    WindowThread& thread = windowThread();
    if (!std::exchange(window->listed, true)) thread.invalid.push_back(handle);
    window->update.add(inside);
    if (erase == Erase::Yes) window->erase = true;
    wakeDesktop();
}

void validateWindow(WindowHandle handle) {
    // Validate the complete region. If the window has become smaller, a part of it may be outside.
    if (Window* window = findWindow(handle)) validateRect(handle, window->update.bounds());
}

void validateRect(WindowHandle handle, const Rect& area) {
    Window* window = findWindow(handle);
    if (!window) return;
    ++window->validations;
    window->update.remove(area);
    if (window->update.isEmpty()) window->erase = false;
}

Region updateRegion(WindowHandle handle) {
    Window* window = findWindow(handle);
    return window ? window->update : Region();
}

void updateWindow(WindowHandle handle) {
    Window* window = findWindow(handle);
    if (!window || window->update.isEmpty() || window->paintings > 0 || !isWindowVisible(handle)) return;
    sendMessage(handle, WM_PAINT);
}

void invalidateTree(WindowHandle top) {
    invalidateWindow(top, Erase::Yes);
    for (WindowHandle child : childrenOf(top)) invalidateTree(child);
}

WindowHandle nextToPaint() {
    std::vector<WindowHandle>& invalid = windowThread().invalid;
    for (auto at = invalid.begin(); at != invalid.end();) {
        Window* window = findWindow(*at);
        if (window && !window->update.isEmpty() && isWindowVisible(*at)) {
            if (window->paintings == 0) return *at;
            ++at;
            continue;
        }
        if (window) window->listed = false;
        at = invalid.erase(at);
    }
    return {};
}

}  // namespace rowvane
