#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/geometry.h"

// Windows inside the process: a tree that exchanges messages, without a display. Each thread has its own
// windows, message queue, timers, focus and mouse position, so that controls in different threads share
// nothing. Functions treat a window of another thread as if it no longer existed.
namespace rowvane {

class Canvas;
class RealFont;
struct Cursor;  // platform/window/cursor.h

using WParam = std::uintptr_t;
using LParam = std::intptr_t;
using LResult = std::intptr_t;

// Identifies a window. Handles are never reused, so a handle is invalid once its window is destroyed.
class WindowHandle {
 public:
    constexpr WindowHandle() = default;
    constexpr explicit WindowHandle(std::uintptr_t value) : value_(value) {}
    static constexpr WindowHandle of(LParam parameter) {
        return WindowHandle(static_cast<std::uintptr_t>(parameter));
    }

    constexpr explicit operator bool() const { return value_ != 0; }
    constexpr std::uintptr_t value() const { return value_; }
    constexpr LParam lParam() const { return static_cast<LParam>(value_); }
    constexpr bool operator==(const WindowHandle&) const = default;

 private:
    std::uintptr_t value_ = 0;
};

// Two signed 16-bit numbers in one parameter, for positions, sizes and notifications.
constexpr std::uint32_t packWords(int low, int high) {
    return static_cast<std::uint16_t>(low) | std::uint32_t{static_cast<std::uint16_t>(high)} << 16;
}
constexpr int lowWord(std::uintptr_t parameter) {
    return static_cast<std::int16_t>(parameter);
}
constexpr int highWord(std::uintptr_t parameter) {
    return static_cast<std::int16_t>(parameter >> 16);
}

using WindowProcedure = LResult (*)(WindowHandle, unsigned message, WParam, LParam);

// The implementation of a standard control, which handles the messages of one window. The object exists until
// the last of its calls has returned, even if the window is destroyed earlier. So check alive() after each
// message to another window.
class Control {
 public:
    explicit Control(WindowHandle window) : window_(window) {}
    virtual ~Control() = default;
    Control(const Control&) = delete;
    Control& operator=(const Control&) = delete;

    virtual LResult handle(unsigned message, WParam wParam, LParam lParam);

 protected:
    WindowHandle window() const { return window_; }
    bool alive() const;
    const RealFont& font() const;
    // Called by WM_PAINT.
    virtual void paint(Canvas&) {}
    // Sends WM_COMMAND with this notification to the parent. Returns false if the window no longer exists
    // afterwards.
    bool notify(unsigned notification);

 private:
    WindowHandle window_;
};

struct WindowClass {
    std::u16string name;  // not case-sensitive
    std::uint32_t style = 0;
    WindowProcedure procedure = nullptr;
    std::function<std::unique_ptr<Control>(WindowHandle)> makeControl = nullptr;  // replaces the procedure
    int background = -1;  // system color that fills the window before it is painted, or -1
};

// Registers a class for the whole process. Returns false if the name is already used.
bool registerWindowClass(WindowClass windowClass);

// The parameters of createWindow, which WM_CREATE passes on (lParam: const WindowCreation*).
struct WindowCreation {
    std::u16string_view className = {};
    std::u16string_view text = {};
    std::uint32_t style = 0;
    std::uint32_t exStyle = 0;
    int x = 0;  // in the client area of the parent; for a top-level window, on the screen
    int y = 0;
    int width = 0;
    int height = 0;
    // The parent of a window with WS_CHILD. Otherwise, the owner of a new top-level window, which is
    // destroyed together with its owner.
    WindowHandle parent = {};
    int id = 0;
    void* parameter = nullptr;
};

// Returns null if the class or the parent doesn't exist, if WM_CREATE returns -1, or if its handler destroys
// the window.
WindowHandle createWindow(const WindowCreation& creation);
// Sends WM_DESTROY first to the window, then to its children, and WM_NCDESTROY in the reverse order. Returns
// false if the window doesn't exist.
bool destroyWindow(WindowHandle window);
bool isWindow(WindowHandle window);

// --- The tree

WindowHandle parentOf(WindowHandle window);  // the owner of a top-level window
bool setParent(WindowHandle window, WindowHandle parent);
WindowHandle topLevelOf(WindowHandle window);
bool isChild(WindowHandle ancestor, WindowHandle window);
// Returns the children from top to bottom. Without a window, returns the top-level windows.
std::vector<WindowHandle> childrenOf(WindowHandle window);
std::vector<WindowHandle> descendantsOf(WindowHandle window);
// Returns the sibling directly above.
WindowHandle previousSibling(WindowHandle window);
WindowHandle childWithId(WindowHandle window, int id);

// --- Properties

std::u16string classNameOf(WindowHandle window);
std::uint32_t windowStyle(WindowHandle window);
void setWindowStyle(WindowHandle window, std::uint32_t style);
std::uint32_t windowExStyle(WindowHandle window);
int windowId(WindowHandle window);
// A pointer for the window procedure.
void* windowData(WindowHandle window);
void setWindowData(WindowHandle window, void* data);
// Replaces the procedure of a window, and returns the previous one. The new procedure must pass messages that
// it doesn't handle to the previous one.
WindowProcedure setWindowProcedure(WindowHandle window, WindowProcedure procedure);
// Returns the initial procedure of all windows of this class.
WindowProcedure classProcedure(WindowHandle window);

// Store pointer-sized values by name. The value is 0 if the name doesn't exist.
void setWindowProperty(WindowHandle window, std::u16string_view name, std::uintptr_t value);
std::uintptr_t windowProperty(WindowHandle window, std::u16string_view name);
std::uintptr_t removeWindowProperty(WindowHandle window, std::u16string_view name);

// Use WM_GETTEXT and WM_SETTEXT, which each control can handle differently.
std::u16string windowText(WindowHandle window);
void setWindowText(WindowHandle window, std::u16string_view text);

// --- State

void showWindow(WindowHandle window, bool show);
bool isWindowVisible(WindowHandle window);  // the window and all its ancestors are visible
void enableWindow(WindowHandle window, bool enable);
bool isWindowEnabled(WindowHandle window);
void moveWindow(WindowHandle window, int x, int y, int width, int height);
// Moves a popup, such as a drop-down list, directly below the area to which it belongs (in screen
// coordinates), or above it if there is no room. A desktop may choose another position, because only the
// desktop knows the real screen.
void placeBeside(WindowHandle popup, const Rect& anchor, Size size);
// Returns the area that was passed to placeBeside, or an empty rectangle.
Rect anchorOf(WindowHandle popup);
void bringToTop(WindowHandle window);

// On the screen, including the border and scroll bars.
Rect windowRect(WindowHandle window);
// Excludes the border and scroll bars.
Size clientSize(WindowHandle window);
Point clientToScreen(WindowHandle window, Point inClient);
Point screenToClient(WindowHandle window, Point onScreen);

// --- Messages

// Calls the procedure of a window, and returns its result, or 0 if the window doesn't exist. The window may
// be destroyed during the call.
LResult sendMessage(WindowHandle window, unsigned message, WParam wParam = 0, LParam lParam = 0);
// Calls the procedure of the class of a window, even if the window has another procedure.
LResult sendToClass(WindowHandle window, unsigned message, WParam wParam = 0, LParam lParam = 0);
// Handles messages that a window procedure doesn't handle.
LResult defaultWindowProcedure(WindowHandle window, unsigned message, WParam wParam, LParam lParam);

// --- Focus, capture and keys

WindowHandle focusWindow();
// Sends WM_KILLFOCUS to the old window and WM_SETFOCUS to the new one. Returns the old one. Has no effect if
// the window is disabled or doesn't exist.
WindowHandle setFocus(WindowHandle window);
WindowHandle captureWindow();
// Sends all mouse messages to this window until the capture is released or set to another window. Then the
// window receives WM_CAPTURECHANGED.
WindowHandle setCapture(WindowHandle window);
void releaseCapture();
// Called when a top-level window is activated or deactivated by the desktop. A deactivated window loses the
// focus, and gets it back in the same control when it is activated.
void activateWindow(WindowHandle topLevel, bool active);
// Returns the control inside that has the focus, or that will get it when the window is activated.
WindowHandle enteredWindow(WindowHandle topLevel);

// Sets the position of the text cursor in the client area of the window with the focus. The desktop shows the
// input method there.
void setCaret(WindowHandle window, const Rect& place);
std::optional<Rect> caretOnScreen();

bool keyIsDown(int virtualKey);
void setKeyDown(int virtualKey, bool down);

// --- Desktop

struct AccessibleEvent {
    static constexpr unsigned create = 0x8000;
    static constexpr unsigned destroy = 0x8001;
    static constexpr unsigned focus = 0x8005;
    static constexpr unsigned stateChange = 0x800A;

    unsigned event = 0;
    WindowHandle window;
    int object = -4;  // the client area
    int child = 0;
};
void notifyWinEvent(const AccessibleEvent& event);

// The connection to a desktop, which displays the top-level windows (windowImage) and converts the actions of
// the user to input. All functions do nothing by default, and the library also works without a desktop.
class Desktop {
 public:
    virtual ~Desktop() = default;
    // Called before a message is taken, so that the desktop can add input.
    virtual void pump() {}
    // Called when a new message is available.
    virtual void messageWaits() {}
    // Called when a top-level window was shown, hidden, moved, resized, renamed or destroyed. After it was
    // destroyed, isWindow() returns false.
    virtual void windowChanged(WindowHandle) {}
    // Called when a top-level window was painted. windowImage returns its new picture.
    virtual void painted(WindowHandle) {}
    virtual void cursorChanged(const Cursor&) {}
    // Called when the clipboard has changed.
    virtual void copied() {}
    // Called for screen readers when a part of a window got the focus, appeared, disappeared or changed.
    virtual void accessibleEvent(const AccessibleEvent&) {}
};

// Sets the desktop of the current thread, or none if it is null. The caller owns the object, which must exist
// until it is replaced.
void setDesktop(Desktop* desktop);
// Sets the number of desktop pixels for each pixel of the library. Windows are painted with this resolution.
void setDesktopScale(double scale);
double desktopScale();

}  // namespace rowvane
