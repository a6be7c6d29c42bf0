#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/draw/geometry.h"

// Windows inside the process: a tree that exchanges messages, without a display. Every thread has windows, a
// message queue, timers, a focus and a mouse of its own, so that controls on different threads share nothing;
// a window of another thread is refused like one that is gone.
namespace rowvane {

class Canvas;
class RealFont;
struct Cursor;  // platform/window/cursor.h

using WParam = std::uintptr_t;
using LParam = std::intptr_t;
using LResult = std::intptr_t;

// Names a window as long as it lives and nothing afterwards: no later window gets the same handle.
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

// Two signed 16-bit words in one parameter, as positions, sizes and notifications travel.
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

// A standard control: an object that stands behind one window and handles its messages. It outlives its
// window until the last of its calls has returned, so after each message to somebody else ask alive().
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
    // Answers WM_PAINT.
    virtual void paint(Canvas&) {}
    // WM_COMMAND with this notification to the parent. False when the window is gone afterwards.
    bool notify(unsigned notification);

 private:
    WindowHandle window_;
};

struct WindowClass {
    std::u16string name;  // found in any case
    std::uint32_t style = 0;
    WindowProcedure procedure = nullptr;
    std::function<std::unique_ptr<Control>(WindowHandle)> makeControl = nullptr;  // instead of a procedure
    int background = -1;  // system colour that fills the window before it paints, -1 for none
};

// For the whole process, once for each name: false when the name is taken.
bool registerWindowClass(WindowClass windowClass);

// What createWindow gets and WM_CREATE passes on (lParam: const WindowCreation*).
struct WindowCreation {
    std::u16string_view className = {};
    std::u16string_view text = {};
    std::uint32_t style = 0;
    std::uint32_t exStyle = 0;
    int x = 0;  // in the parent's client area; of a top-level window on the screen
    int y = 0;
    int width = 0;
    int height = 0;
    WindowHandle parent =
        {};  // without WS_CHILD the owner: the new window is at the top level but ends with it
    int id = 0;
    void* parameter = nullptr;
};

// None when the class is unknown, the parent is gone, or WM_CREATE answers -1 or destroys the window.
WindowHandle createWindow(const WindowCreation& creation);
// WM_DESTROY from the window down to its children, WM_NCDESTROY from them up. False when it was gone already.
bool destroyWindow(WindowHandle window);
bool isWindow(WindowHandle window);

// --- The tree

WindowHandle parentOf(WindowHandle window);  // of a top-level window its owner
bool setParent(WindowHandle window, WindowHandle parent);
WindowHandle topLevelOf(WindowHandle window);
bool isChild(WindowHandle ancestor, WindowHandle window);
// From the topmost to the lowest; without a window, those at the top level.
std::vector<WindowHandle> childrenOf(WindowHandle window);
std::vector<WindowHandle> descendantsOf(WindowHandle window);
// The sibling that lies directly above.
WindowHandle previousSibling(WindowHandle window);
WindowHandle childWithId(WindowHandle window, int id);

// --- What a window knows

std::u16string classNameOf(WindowHandle window);
std::uint32_t windowStyle(WindowHandle window);
void setWindowStyle(WindowHandle window, std::uint32_t style);
std::uint32_t windowExStyle(WindowHandle window);
int windowId(WindowHandle window);
// The pointer that belongs to the window procedure.
void* windowData(WindowHandle window);
void setWindowData(WindowHandle window, void* data);
// Puts another procedure before the window's own, which it answers: pass on to it what isn't handled.
WindowProcedure setWindowProcedure(WindowHandle window, WindowProcedure procedure);
// The procedure that all windows of its class begin with.
WindowProcedure classProcedure(WindowHandle window);

// Pointer-wide values under a name, 0 when there is none.
void setWindowProperty(WindowHandle window, std::u16string_view name, std::uintptr_t value);
std::uintptr_t windowProperty(WindowHandle window, std::u16string_view name);
std::uintptr_t removeWindowProperty(WindowHandle window, std::u16string_view name);

// Through WM_GETTEXT and WM_SETTEXT, so that every control answers in its own way.
std::u16string windowText(WindowHandle window);
void setWindowText(WindowHandle window, std::u16string_view text);

// --- State

void showWindow(WindowHandle window, bool show);
bool isWindowVisible(WindowHandle window);  // with all that it lies in
void enableWindow(WindowHandle window, bool enable);
bool isWindowEnabled(WindowHandle window);
void moveWindow(WindowHandle window, int x, int y, int width, int height);
// Puts a window that people open for a moment, such as a list, below what it belongs to (on the screen), or
// above it where the screen ends. A desktop, which alone knows the real screen, may find another place beside
// it.
void placeBeside(WindowHandle popup, const Rect& anchor, Size size);
// None for a window that wasn't placed so.
Rect anchorOf(WindowHandle popup);
void bringToTop(WindowHandle window);

// On the screen, with border and scroll bars.
Rect windowRect(WindowHandle window);
// What is left inside them.
Size clientSize(WindowHandle window);
Point clientToScreen(WindowHandle window, Point inClient);
Point screenToClient(WindowHandle window, Point onScreen);

// --- Messages

// Calls the window's procedure. 0 when the window is gone; it may be gone afterwards, too.
LResult sendMessage(WindowHandle window, unsigned message, WParam wParam = 0, LParam lParam = 0);
// The same for the procedure of its class, past the one before it.
LResult sendToClass(WindowHandle window, unsigned message, WParam wParam = 0, LParam lParam = 0);
// What a procedure does with all that it doesn't handle.
LResult defaultWindowProcedure(WindowHandle window, unsigned message, WParam wParam, LParam lParam);

// --- Focus, capture and keys

WindowHandle focusWindow();
// WM_KILLFOCUS to the old one, WM_SETFOCUS to the new one. Answers the old one. A window that is disabled or
// gone gets no focus.
WindowHandle setFocus(WindowHandle window);
WindowHandle captureWindow();
// All mouse messages go to this window, until it is released or taken: WM_CAPTURECHANGED.
WindowHandle setCapture(WindowHandle window);
void releaseCapture();
// The desktop brings a window at the top level to the front, or people turn to another program. The focus
// leaves the window with them and comes back to where it was.
void activateWindow(WindowHandle topLevel, bool active);
// The window inside that has the focus, or will have it when people come back.
WindowHandle enteredWindow(WindowHandle topLevel);

// Where people type in the window with the focus, in its client area: a desktop opens the input method there.
void setCaret(WindowHandle window, const Rect& place);
std::optional<Rect> caretOnScreen();

bool keyIsDown(int virtualKey);
void setKeyDown(int virtualKey, bool down);

// --- The way out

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

// Where a desktop would stand: it shows what top-level windows look like (windowImage) and turns what people
// do into input. Every call has a harmless default; nobody needs to be there.
class Desktop {
 public:
    virtual ~Desktop() = default;
    // Messages are being taken: a chance to bring input in.
    virtual void pump() {}
    // There is something to take that wasn't there before.
    virtual void messageWaits() {}
    // A top-level window appeared, moved, changed its size or text, or went away: then it is no window any
    // more.
    virtual void windowChanged(WindowHandle) {}
    // It was painted: windowImage tells how it looks now.
    virtual void painted(WindowHandle) {}
    virtual void cursorChanged(const Cursor&) {}
    // The clipboard has another text or picture.
    virtual void copied() {}
    // For people who don't see the window: something in it got the focus, appeared, went or changed.
    virtual void accessibleEvent(const AccessibleEvent&) {}
};

// For this thread; null for none. Lent: it must stay until it is taken away.
void setDesktop(Desktop* desktop);
// How many pixels of the desktop one of the library's is wide: windows are painted as finely as that.
void setDesktopScale(double scale);
double desktopScale();

}  // namespace rowvane
