#include "platform/window/window.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>

#include "platform/clock.h"
#include "platform/draw/system_table.h"
#include "platform/text/text.h"
#include "platform/window/standard_controls.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_paint.h"
#include "platform/window/window_state.h"

namespace rowvane {

// --- Handles. The lower bits are the index in WindowThread::slots, the upper bits a number that is never
// reused

namespace {

constexpr int slotBits = 24;
constexpr std::uintptr_t slotMask = (std::uintptr_t{1} << slotBits) - 1;

// A pointer without a destructor, because static objects of the host program may use windows after the state
// of the thread was deleted.
thread_local WindowThread* threadState = nullptr;

struct ThreadEnd {
    ~ThreadEnd() { delete std::exchange(threadState, nullptr); }
};

WindowHandle addWindow(std::shared_ptr<Window> window) {
    static std::atomic<std::uintptr_t> serial = 0;
    WindowThread& thread = windowThread();
    std::uintptr_t slot;
    if (thread.freeSlots.empty()) {
        slot = thread.slots.size();
        if (slot > slotMask) return {};
        thread.slots.emplace_back();
    } else {
        slot = thread.freeSlots.back();
        thread.freeSlots.pop_back();
    }
    window->handle = WindowHandle(++serial << slotBits | slot);
    thread.slots[slot] = std::move(window);
    return thread.slots[slot]->handle;
}

void removeWindow(WindowHandle handle) {
    WindowThread& thread = windowThread();
    std::uintptr_t slot = handle.value() & slotMask;
    thread.slots[slot].reset();
    thread.freeSlots.push_back(static_cast<std::uint32_t>(slot));
}

}  // namespace

WindowThread& windowThread() {
    if (!threadState) {
        thread_local ThreadEnd end;
        (void)end;
        threadState = new WindowThread;
    }
    return *threadState;
}

Window* findWindow(WindowHandle handle) {
    if (!threadState) return nullptr;
    std::uintptr_t slot = handle.value() & slotMask;
    if (slot >= threadState->slots.size()) return nullptr;
    Window* window = threadState->slots[slot].get();
    return window && window->handle == handle ? window : nullptr;
}

std::shared_ptr<Window> pinWindow(WindowHandle handle) {
    return findWindow(handle) ? threadState->slots[handle.value() & slotMask] : nullptr;
}

std::vector<WindowHandle>& siblingsOf(const Window& window) {
    Window* parent = window.isChild() ? findWindow(window.parent) : nullptr;
    return parent ? parent->children : windowThread().topLevel;
}

// --- Classes

namespace {

struct ClassTable {
    std::mutex mutex;
    std::map<std::u16string, WindowClass> classes;  // a std::map, because windows point to its elements

    ClassTable() {
        for (WindowClass& standard : standardWindowClasses()) {
            std::u16string key = toLower(standard.name);
            classes.emplace(std::move(key), std::move(standard));
        }
    }
};

ClassTable& classTable() {
    static ClassTable table;
    return table;
}

const WindowClass* findClass(std::u16string_view name) {
    ClassTable& table = classTable();
    std::lock_guard lock(table.mutex);
    auto found = table.classes.find(toLower(name));
    return found == table.classes.end() ? nullptr : &found->second;
}

LResult controlProcedure(WindowHandle handle, unsigned message, WParam wParam, LParam lParam) {
    Window* window = findWindow(handle);
    return window && window->control ? window->control->handle(message, wParam, lParam)
                                     : defaultWindowProcedure(handle, message, wParam, lParam);
}

WindowProcedure firstProcedure(const WindowClass& windowClass) {
    return windowClass.makeControl ? controlProcedure : windowClass.procedure;
}

}  // namespace

LResult Control::handle(unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_PAINT) {
        Painting painting(window_);
        if (alive()) paint(painting.canvas());
        return 0;
    }
    return defaultWindowProcedure(window_, message, wParam, lParam);
}

bool Control::alive() const {
    return isWindow(window_);
}

const RealFont& Control::font() const {
    const Window* window = findWindow(window_);
    if (window && window->font) return *window->font;
    static const std::shared_ptr<const RealFont> usual = shrFontCreate({.height = -11, .face = u"Tahoma"});
    return *usual;
}

bool Control::notify(unsigned notification) {
    sendMessage(parentOf(window_), WM_COMMAND, packWords(windowId(window_), static_cast<int>(notification)),
                window_.lParam());
    return alive();
}

bool registerWindowClass(WindowClass windowClass) {
    ClassTable& table = classTable();
    std::lock_guard lock(table.mutex);
    std::u16string key = toLower(windowClass.name);
    return table.classes.try_emplace(std::move(key), std::move(windowClass)).second;
}

// --- Creating and destroying

namespace {

bool canTakeChildren(WindowHandle handle) {
    Window* window = findWindow(handle);
    return window && !window->destroying;
}

}  // namespace

WindowHandle createWindow(const WindowCreation& creation) {
    const WindowClass* windowClass = findClass(creation.className);
    if (!windowClass) return {};
    if (creation.parent ? !canTakeChildren(creation.parent) : (creation.style & WS_CHILD) != 0) return {};

    auto window = std::make_shared<Window>();
    window->windowClass = windowClass;
    window->procedure = firstProcedure(*windowClass);
    window->text = creation.text;
    window->style = creation.style & ~WS_VISIBLE;
    window->exStyle = creation.exStyle;
    window->id = creation.id;
    window->parent = creation.parent;
    window->place(creation.x, creation.y, creation.width, creation.height);
    WindowHandle handle = addWindow(window);
    if (!handle) return {};
    if (windowClass->makeControl) window->control = windowClass->makeControl(handle);
    // A new child is placed below its siblings, a new top-level window above the others.
    std::vector<WindowHandle>& siblings = siblingsOf(*window);
    siblings.insert(window->isChild() ? siblings.end() : siblings.begin(), handle);

    if (sendMessage(handle, WM_CREATE, 0, reinterpret_cast<LParam>(&creation)) == -1) destroyWindow(handle);
    window->sentSize = {-1, -1};
    sendSize(handle);
    sendMessage(handle, WM_MOVE, 0, packWords(window->x, window->y));
    if (creation.style & WS_VISIBLE) showWindow(handle, true);
    return isWindow(handle) ? handle : WindowHandle();
}

namespace {

void destroyTree(WindowHandle handle) {
    std::shared_ptr<Window> window = pinWindow(handle);
    if (!window) return;
    window->destroying = true;
    if (!std::exchange(window->isDestroySent, true)) sendMessage(handle, WM_DESTROY);
    while (!window->children.empty()) destroyTree(window->children.back());
    if (!std::exchange(window->isNcDestroySent, true)) sendMessage(handle, WM_NCDESTROY);
    // If a handler has destroyed the parent, this window no longer exists.
    if (!isWindow(handle)) return;

    WindowThread& thread = windowThread();
    std::erase_if(thread.timers, [&](const Timer& timer) { return timer.window == handle; });
    if (thread.capture == handle) thread.capture = {};
    if (thread.focus == handle) thread.focus = {};
    std::erase(siblingsOf(*window), handle);
    removeWindow(handle);
    if (thread.desktop && !window->isChild()) thread.desktop->windowChanged(handle);
}

}  // namespace

bool destroyWindow(WindowHandle handle) {
    Window* window = findWindow(handle);
    if (!window || window->destroying) return false;
    window->destroying = true;
    showWindow(handle, false);  // moves the focus while all windows still exist
    if (captureWindow() == handle || isChild(handle, captureWindow())) releaseCapture();
    for (WindowHandle other : std::vector(windowThread().topLevel)) {
        Window* owned = findWindow(other);
        if (owned && owned->parent == handle) destroyWindow(other);
    }
    destroyTree(handle);
    return true;
}

bool isWindow(WindowHandle window) {
    return findWindow(window) != nullptr;
}

// --- The tree

WindowHandle parentOf(WindowHandle handle) {
    Window* window = findWindow(handle);
    return window ? window->parent : WindowHandle();
}

bool setParent(WindowHandle handle, WindowHandle parent) {
    Window* window = findWindow(handle);
    if (!window || parent == handle || isChild(handle, parent)) return false;
    if (parent && !canTakeChildren(parent)) return false;
    std::erase(siblingsOf(*window), handle);
    window->parent = parent;
    std::vector<WindowHandle>& siblings = siblingsOf(*window);
    siblings.insert(siblings.begin(), handle);
    return true;
}

WindowHandle topLevelOf(WindowHandle handle) {
    Window* window = findWindow(handle);
    while (window && window->isChild()) window = findWindow(window->parent);
    return window ? window->handle : WindowHandle();
}

bool isChild(WindowHandle ancestor, WindowHandle handle) {
    for (Window* window = findWindow(handle); window && window->isChild();
         window = findWindow(window->parent)) {
        if (window->parent == ancestor) return true;
    }
    return false;
}

std::vector<WindowHandle> childrenOf(WindowHandle handle) {
    if (!handle) return windowThread().topLevel;
    Window* window = findWindow(handle);
    return window ? window->children : std::vector<WindowHandle>();
}

std::vector<WindowHandle> descendantsOf(WindowHandle handle) {
    std::vector<WindowHandle> all;
    for (WindowHandle child : childrenOf(handle)) {
        all.push_back(child);
        std::vector<WindowHandle> below = descendantsOf(child);
        all.insert(all.end(), below.begin(), below.end());
    }
    return all;
}

WindowHandle previousSibling(WindowHandle handle) {
    Window* window = findWindow(handle);
    if (!window) return {};
    const std::vector<WindowHandle>& siblings = siblingsOf(*window);
    auto place = std::find(siblings.begin(), siblings.end(), handle);
    return place == siblings.begin() || place == siblings.end() ? WindowHandle() : *(place - 1);
}

WindowHandle childWithId(WindowHandle parent, int id) {
    for (WindowHandle child : childrenOf(parent)) {
        if (windowId(child) == id) return child;
    }
    return {};
}

// --- Properties

std::u16string classNameOf(WindowHandle handle) {
    Window* window = findWindow(handle);
    return window ? window->windowClass->name : std::u16string();
}

std::uint32_t windowStyle(WindowHandle handle) {
    Window* window = findWindow(handle);
    return window ? window->style : 0;
}

void setWindowStyle(WindowHandle handle, std::uint32_t style) {
    // WS_CHILD can't be changed, because it determines the position in the tree.
    if (Window* window = findWindow(handle)) {
        window->style = (style & ~WS_CHILD) | (window->style & WS_CHILD);
    }
}

std::uint32_t windowExStyle(WindowHandle handle) {
    Window* window = findWindow(handle);
    return window ? window->exStyle : 0;
}

int windowId(WindowHandle handle) {
    Window* window = findWindow(handle);
    return window ? window->id : 0;
}

void* windowData(WindowHandle handle) {
    Window* window = findWindow(handle);
    return window ? window->data : nullptr;
}

void setWindowData(WindowHandle handle, void* data) {
    if (Window* window = findWindow(handle)) window->data = data;
}

WindowProcedure setWindowProcedure(WindowHandle handle, WindowProcedure procedure) {
    Window* window = findWindow(handle);
    return window ? std::exchange(window->procedure, procedure) : nullptr;
}

WindowProcedure classProcedure(WindowHandle handle) {
    Window* window = findWindow(handle);
    return window ? firstProcedure(*window->windowClass) : nullptr;
}

namespace {

auto findProperty(Window& window, std::u16string_view name) {
    return std::find_if(window.properties.begin(), window.properties.end(),
                        [&](const auto& property) { return property.first == name; });
}

}  // namespace

void setWindowProperty(WindowHandle handle, std::u16string_view name, std::uintptr_t value) {
    Window* window = findWindow(handle);
    if (!window) return;
    auto property = findProperty(*window, name);
    if (property != window->properties.end()) {
        property->second = value;
    } else {
        window->properties.emplace_back(name, value);
    }
}

std::uintptr_t windowProperty(WindowHandle handle, std::u16string_view name) {
    Window* window = findWindow(handle);
    if (!window) return 0;
    auto property = findProperty(*window, name);
    return property == window->properties.end() ? 0 : property->second;
}

std::uintptr_t removeWindowProperty(WindowHandle handle, std::u16string_view name) {
    std::uintptr_t value = windowProperty(handle, name);
    if (Window* window = findWindow(handle)) {
        std::erase_if(window->properties, [&](const auto& property) { return property.first == name; });
    }
    return value;
}

std::u16string windowText(WindowHandle window) {
    auto length = static_cast<std::size_t>(std::max<LResult>(sendMessage(window, WM_GETTEXTLENGTH), 0));
    std::u16string text(length + 1, u'\0');
    LResult copied = sendMessage(window, WM_GETTEXT, text.size(), reinterpret_cast<LParam>(text.data()));
    text.resize(std::clamp<LResult>(copied, 0, static_cast<LResult>(length)));
    return text;
}

void setWindowText(WindowHandle window, std::u16string_view text) {
    std::u16string terminated(text);
    sendMessage(window, WM_SETTEXT, 0, reinterpret_cast<LParam>(terminated.c_str()));
}

// --- State

namespace {

void notifyDesktop(WindowHandle handle) {
    Desktop* desktop = windowThread().desktop;
    if (desktop && topLevelOf(handle) == handle) desktop->windowChanged(handle);
}

// Returns the window rectangle in the client area of its parent.
Rect outline(const Window& window) {
    return {window.x, window.y, window.x + window.width, window.y + window.height};
}

}  // namespace

void showWindow(WindowHandle handle, bool show) {
    Window* window = findWindow(handle);
    if (!window || show == ((window->style & WS_VISIBLE) != 0)) return;
    if (!window->destroying) {
        sendMessage(handle, WM_SHOWWINDOW, show);
        window = findWindow(handle);
        if (!window) return;
    }
    window->style = show ? window->style | WS_VISIBLE : window->style & ~WS_VISIBLE;
    bool child = window->isChild();
    WindowHandle parent = window->parent;
    if (show) {
        invalidateTree(handle);
    } else if (child) {
        invalidateRect(parent, outline(*window), Erase::Yes);
    }
    if (!show && (focusWindow() == handle || isChild(handle, focusWindow()))) {
        setFocus(child ? parent : WindowHandle());
    }
    notifyDesktop(handle);
}

bool isWindowVisible(WindowHandle handle) {
    Window* window = findWindow(handle);
    while (window && (window->style & WS_VISIBLE)) {
        if (!window->isChild()) return true;
        window = findWindow(window->parent);
    }
    return false;
}

void enableWindow(WindowHandle handle, bool enable) {
    if (!isWindow(handle) || enable == isWindowEnabled(handle)) return;
    if (!enable) {
        if (captureWindow() == handle) releaseCapture();
        if (focusWindow() == handle) setFocus({});
    }
    Window* window = findWindow(handle);
    if (!window) return;
    window->style = enable ? window->style & ~WS_DISABLED : window->style | WS_DISABLED;
    sendMessage(handle, WM_ENABLE, enable);
}

bool isWindowEnabled(WindowHandle handle) {
    Window* window = findWindow(handle);
    return window && !(window->style & WS_DISABLED);
}

void moveWindow(WindowHandle handle, int x, int y, int width, int height) {
    Window* window = findWindow(handle);
    if (!window) return;
    const Point corner{window->x, window->y};
    const Rect before = outline(*window);
    window->place(x, y, width, height);
    const Point moved{window->x, window->y};
    if (window->isChild() && (window->style & WS_VISIBLE)) {
        Region uncovered(before);
        uncovered.remove(outline(*window));
        WindowHandle parent = window->parent;
        for (const Rect& area : uncovered.rectangles()) invalidateRect(parent, area, Erase::Yes);
    }
    notifyDesktop(handle);
    if (moved != corner) sendMessage(handle, WM_MOVE, 0, packWords(moved.x, moved.y));
    sendSize(handle);
}

void placeBeside(WindowHandle popup, const Rect& anchor, Size size) {
    Window* window = findWindow(popup);
    if (!window) return;
    window->anchor = anchor;
    int top = anchor.bottom;
    if (!windowThread().desktop && top + size.height > GetSystemMetrics(SM_CYSCREEN))
        top = std::max(anchor.top - size.height, 0);
    moveWindow(popup, anchor.left, top, size.width, size.height);
}

Rect anchorOf(WindowHandle popup) {
    Window* window = findWindow(popup);
    return window ? window->anchor : Rect();
}

Rect clientArea(const Window& window) {
    int border = window.style & WS_BORDER ? 1 : 0;
    Rect area{border, border, window.width - border, window.height - border};
    if (window.style & WS_VSCROLL) {
        if (window.exStyle & WS_EX_LEFTSCROLLBAR) {
            area.left += scrollBarBreadth;
        } else {
            area.right -= scrollBarBreadth;
        }
    }
    if (window.style & WS_HSCROLL) area.bottom -= scrollBarBreadth;
    area.right = std::max(area.right, area.left);
    area.bottom = std::max(area.bottom, area.top);
    return area;
}

void sendSize(WindowHandle handle) {
    Window* window = findWindow(handle);
    Size size = clientSize(handle);
    if (!window || size == window->sentSize) return;
    Size before = std::exchange(window->sentSize, size);
    window->update.keepWithin(Rect{0, 0, size.width, size.height});
    if (window->windowClass->style & (CS_HREDRAW | CS_VREDRAW)) {
        invalidateWindow(handle, Erase::Yes);
    } else {
        invalidateRect(handle, {before.width, 0, size.width, size.height}, Erase::Yes);
        invalidateRect(handle, {0, before.height, size.width, size.height}, Erase::Yes);
    }
    sendMessage(handle, WM_SIZE, 0, packWords(size.width, size.height));
}

Rect windowRect(WindowHandle handle) {
    Window* window = findWindow(handle);
    if (!window) return {};
    Point origin{window->x, window->y};
    if (window->isChild()) origin = clientToScreen(window->parent, origin);
    return {origin.x, origin.y, origin.x + window->width, origin.y + window->height};
}

Size clientSize(WindowHandle handle) {
    Window* window = findWindow(handle);
    if (!window) return {};
    Rect area = clientArea(*window);
    return {area.width(), area.height()};
}

Point clientToScreen(WindowHandle handle, Point point) {
    for (Window* window = findWindow(handle); window;
         window = window->isChild() ? findWindow(window->parent) : nullptr) {
        Rect area = clientArea(*window);
        point = {point.x + area.left + window->x, point.y + area.top + window->y};
    }
    return point;
}

Point screenToClient(WindowHandle handle, Point point) {
    Point origin = clientToScreen(handle, {});
    return {point.x - origin.x, point.y - origin.y};
}

void bringToTop(WindowHandle handle) {
    Window* window = findWindow(handle);
    if (!window) return;
    std::vector<WindowHandle>& siblings = siblingsOf(*window);
    auto place = std::find(siblings.begin(), siblings.end(), handle);
    if (place != siblings.end()) std::rotate(siblings.begin(), place, place + 1);
    notifyDesktop(handle);
}

// --- Messages

LResult sendMessage(WindowHandle handle, unsigned message, WParam wParam, LParam lParam) {
    std::shared_ptr<Window> window = pinWindow(handle);
    return window ? window->procedure(handle, message, wParam, lParam) : 0;
}

LResult sendToClass(WindowHandle handle, unsigned message, WParam wParam, LParam lParam) {
    std::shared_ptr<Window> window = pinWindow(handle);
    return window ? firstProcedure(*window->windowClass)(handle, message, wParam, lParam) : 0;
}

namespace {

LResult hitTest(const Window& window, Point onScreen) {
    Point inside = screenToClient(window.handle, onScreen);
    Size size = clientSize(window.handle);
    bool besideX = inside.x < 0 || inside.x >= size.width;
    bool besideY = inside.y < 0 || inside.y >= size.height;
    if (besideX && !besideY && (window.style & WS_VSCROLL)) return HTVSCROLL;
    if (besideY && !besideX && (window.style & WS_HSCROLL)) return HTHSCROLL;
    return HTCLIENT;
}

}  // namespace

LResult defaultWindowProcedure(WindowHandle handle, unsigned message, WParam wParam, LParam lParam) {
    Window* window = findWindow(handle);
    if (!window) return 0;
    switch (message) {
        case WM_SETTEXT: {
            auto text = reinterpret_cast<const char16_t*>(lParam);
            window->text = text ? text : u"";
            invalidateWindow(handle, Erase::Yes);
            notifyDesktop(handle);
            return 1;
        }
        case WM_GETTEXTLENGTH:
            return static_cast<LResult>(window->text.size());
        case WM_GETTEXT: {
            auto target = reinterpret_cast<char16_t*>(lParam);
            if (!target || wParam == 0) return 0;
            std::size_t length = window->text.copy(target, wParam - 1);
            target[length] = u'\0';
            return static_cast<LResult>(length);
        }
        case WM_SETFONT:
            window->font = wParam ? reinterpret_cast<const RealFont*>(wParam)->shared_from_this() : nullptr;
            if (lParam) invalidateWindow(handle, Erase::Yes);
            return 0;
        case WM_GETFONT:
            return reinterpret_cast<LResult>(window->font.get());
        case WM_SETREDRAW:
            window->redraw = wParam != 0;
            return 0;
        case WM_PAINT:
            Painting{handle};
            return 0;
        case WM_ERASEBKGND: {
            int color = window->windowClass->background;
            if (color < 0) return 0;
            Size size = clientSize(handle);
            reinterpret_cast<Canvas*>(wParam)->fillRect({0, 0, size.width, size.height},
                                                        {.color = GetSysColor(color)});
            return 1;
        }
        case WM_NCHITTEST:
            return hitTest(*window, {lowWord(static_cast<std::uintptr_t>(lParam)),
                                     highWord(static_cast<std::uintptr_t>(lParam))});
        case WM_NCLBUTTONDOWN:
        case WM_NCLBUTTONDBLCLK:
            if (wParam == HTHSCROLL || wParam == HTVSCROLL) {
                pressScrollBar(handle, wParam == HTVSCROLL ? SB_VERT : SB_HORZ,
                               {lowWord(static_cast<std::uintptr_t>(lParam)),
                                highWord(static_cast<std::uintptr_t>(lParam))});
            }
            return 0;
        case WM_SETCURSOR:
            setCursor({arrowCursor, {}});
            return 0;
        default:
            return 0;
    }
}

// --- Focus, capture and keys

WindowHandle focusWindow() {
    return windowThread().focus;
}

WindowHandle setFocus(WindowHandle window) {
    WindowThread& thread = windowThread();
    WindowHandle old = thread.focus;
    if (window == old || (window && !isWindowEnabled(window))) return old;
    thread.focus = window;
    if (old) sendMessage(old, WM_KILLFOCUS, window.value());
    // The handler of WM_KILLFOCUS may have moved the focus or destroyed the new window.
    if (window && thread.focus == window) sendMessage(window, WM_SETFOCUS, old.value());
    return old;
}

WindowHandle captureWindow() {
    return windowThread().capture;
}

WindowHandle setCapture(WindowHandle window) {
    if (window && !isWindow(window)) return captureWindow();
    WindowHandle old = std::exchange(windowThread().capture, window);
    if (old && old != window) sendMessage(old, WM_CAPTURECHANGED, 0, window.lParam());
    return old;
}

void releaseCapture() {
    setCapture({});
}

void activateWindow(WindowHandle topLevel, bool active) {
    if (!active) loseMouse(topLevel);
    Window* window = findWindow(topLevel);
    if (!window) return;
    const WindowHandle focus = focusWindow();
    const bool isInside = focus && topLevelOf(focus) == topLevel;
    if (active == isInside) return;
    if (active) {
        std::vector<WindowHandle> last = std::exchange(window->lastFocus, {});
        last.push_back(topLevel);
        focusAgain(last);
    } else {
        window->lastFocus = focusPath();
        setFocus({});
    }
}

WindowHandle enteredWindow(WindowHandle topLevel) {
    const Window* window = findWindow(topLevel);
    if (!window || topLevelOf(focusWindow()) == topLevel) return focusWindow();
    const auto last = std::ranges::find_if(window->lastFocus, isWindow);
    return last == window->lastFocus.end() ? topLevel : *last;
}

std::vector<WindowHandle> focusPath() {
    std::vector<WindowHandle> path;
    const WindowHandle focus = focusWindow(), top = topLevelOf(focus);
    for (WindowHandle at = focus; at; at = at == top ? WindowHandle() : parentOf(at)) path.push_back(at);
    return path;
}

void focusAgain(const std::vector<WindowHandle>& path) {
    const auto next = std::ranges::find_if(path, [](WindowHandle window) {
        return isWindowEnabled(window) &&
               (window == topLevelOf(window) || (windowStyle(window) & WS_VISIBLE));
    });
    if (next != path.end()) setFocus(*next);
}

void setCaret(WindowHandle window, const Rect& place) {
    windowThread().caret = {window, place};
}

std::optional<Rect> caretOnScreen() {
    const auto& caret = windowThread().caret;
    if (!caret.window || caret.window != focusWindow()) return std::nullopt;
    const Point corner = clientToScreen(caret.window, {});
    return caret.place.movedBy(corner.x, corner.y);
}

bool keyIsDown(int virtualKey) {
    return virtualKey >= 0 && virtualKey < 256 &&
           windowThread().keysDown[static_cast<std::size_t>(virtualKey)];
}

void setKeyDown(int virtualKey, bool down) {
    if (virtualKey >= 0 && virtualKey < 256)
        windowThread().keysDown[static_cast<std::size_t>(virtualKey)] = down;
}

void notifyWinEvent(const AccessibleEvent& event) {
    if (Desktop* desktop = windowThread().desktop) desktop->accessibleEvent(event);
}

void setDesktop(Desktop* desktop) {
    windowThread().desktop = desktop;
}

void setDesktopScale(double scale) {
    WindowThread& thread = windowThread();
    if (scale <= 0 || scale == std::exchange(thread.scale, scale)) return;
    for (WindowHandle window : std::vector(thread.topLevel)) invalidateTree(window);
}

double desktopScale() {
    return windowThread().scale;
}

}  // namespace rowvane
