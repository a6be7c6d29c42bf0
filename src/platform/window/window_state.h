#pragma once

#include <algorithm>
#include <array>
#include <bitset>
#include <cstdint>
#include <deque>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/draw/geometry.h"
#include "platform/draw/image.h"
#include "platform/draw/region.h"
#include "platform/draw/system_table.h"
#include "platform/window/cursor.h"
#include "platform/window/message_queue.h"
#include "platform/window/scroll_bar.h"
#include "platform/window/user_interface.h"
#include "platform/window/window.h"

// The internal state of the window system. Only the files in this folder may include this header. A window
// procedure may destroy any window, so code must not keep a pointer to a Window while it sends a message,
// only a handle or the result of pinWindow.
namespace rowvane {

struct WindowSurface;

struct Window {
    WindowHandle handle;
    const WindowClass* windowClass = nullptr;
    WindowProcedure procedure = nullptr;
    std::unique_ptr<Control> control;
    std::u16string text;
    std::uint32_t style = 0;
    std::uint32_t exStyle = 0;
    int id = 0;
    void* data = nullptr;
    std::shared_ptr<const RealFont> font;
    std::vector<std::pair<std::u16string, std::uintptr_t>> properties;

    WindowHandle parent;                 // the window that contains it, or the owner of a top-level window
    std::vector<WindowHandle> children;  // from top to bottom, without owned top-level windows
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    Rect anchor;                          // of a popup, in screen coordinates
    std::vector<WindowHandle> lastFocus;  // of an inactive top-level window

    Size sentSize;  // size of the client area in the last WM_SIZE
    std::array<ScrollInfo, 3> bars;

    std::shared_ptr<WindowSurface> surface;  // of the client area; null until it is first painted
    Region update;                           // in client coordinates
    bool erase = false;
    bool listed = false;  // in WindowThread::invalid
    unsigned validations = 0;
    int paintings = 0;  // number of active paint operations; while it isn't 0, no other can begin

    bool destroying = false;
    bool isDestroySent = false;
    bool isNcDestroySent = false;
    bool redraw = true;

    bool isChild() const { return parent && (style & 0x40000000u); }
    // Limits the position and size to 16 bits, because messages store them in 16 bits.
    void place(int left, int top, int newWidth, int newHeight) {
        x = std::clamp<int>(left, INT16_MIN, INT16_MAX);
        y = std::clamp<int>(top, INT16_MIN, INT16_MAX);
        width = std::clamp<int>(newWidth, 0, INT16_MAX);
        height = std::clamp<int>(newHeight, 0, INT16_MAX);
    }
};

inline constexpr int scrollBarBreadth = GetSystemMetrics(SM_CXVSCROLL);

// Returns the client area relative to the top left corner of the window.
Rect clientArea(const Window& window);
// Sends WM_SIZE if the size of the client area has changed since the last WM_SIZE.
void sendSize(WindowHandle window);

// Returns the window that receives the next WM_PAINT.
WindowHandle nextToPaint();
void invalidateTree(WindowHandle top);

// Releases the mouse buttons and the capture of a window that is deactivated, because it won't be notified
// when the user releases them.
void loseMouse(WindowHandle topLevel);

// Begin and continue a mouse action on a scroll bar. dragScrollBar returns false if there is none.
void pressScrollBar(WindowHandle window, int bar, Point onScreen);
bool dragScrollBar(Point onScreen, bool released);
// Handles the timer that repeats scrolling while the mouse button is held on a scroll bar.
void repeatScroll();
inline constexpr std::uintptr_t scrollTimer = UINTPTR_MAX;
// Draws the scroll bars at the edges of a window whose top left corner is at `corner`.
void drawScrollBars(Canvas& canvas, const Window& window, Point corner);
// Returns the window with the focus and its ancestors up to the top-level window. focusAgain sets the focus
// to the first of them that still exists, because the innermost one may have been destroyed in the meantime.
std::vector<WindowHandle> focusPath();
void focusAgain(const std::vector<WindowHandle>& path);
// Returns true if the dialog that contains the window has handled the key.
bool handleDialogKey(WindowHandle window, int virtualKey);
// Handles a letter that is typed with Alt: activates the control that has this letter underlined in its text
// or label.
bool handleAccessKey(WindowHandle window, char16_t letter);

struct Timer {
    WindowHandle window;
    std::uintptr_t id = 0;
    std::uint32_t interval = 0;
    std::uint32_t due = 0;
};

struct WindowThread {
    std::vector<std::shared_ptr<Window>> slots;
    std::vector<std::uint32_t> freeSlots;
    std::vector<WindowHandle> topLevel;

    std::deque<Message> queue;
    std::optional<int> quit;
    std::vector<Timer> timers;
    // The time since which the queue was never empty. Timers that became due since then are only handled when
    // the queue has been empty once. Otherwise, a timer whose work takes longer than its interval would block
    // the queue.
    std::optional<std::uint32_t> busySince;
    std::vector<WindowHandle> invalid;  // in the order in which they will be painted
    std::uint32_t messageTime = 0;
    std::optional<std::uint32_t> inputTime;  // the time that the desktop has reported

    WindowHandle focus;
    WindowHandle capture;
    Cursor cursor{arrowCursor, {}};
    std::bitset<256> keysDown;
    Point mouse;
    WindowHandle underMouse;  // a top-level window; if null, the topmost one at this position is used
    unsigned buttonsDown = 0;
    WindowHandle leaveWanted;
    struct {
        WindowHandle window;
        unsigned message = 0;
        Point place;
        std::uint32_t time = 0;
        int count = 0;
    } lastPress;
    struct {
        WindowHandle window;
        int bar = 0;
        // The code that is repeated while the mouse button is held; without a value, the thumb is dragged.
        std::optional<int> code;
        int pressedAt = 0;
        int grip = 0;  // distance from the start of the thumb to the mouse
        bool isPulled = false;
    } scrollDrag;
    std::optional<std::u16string> clipboard;
    std::optional<Image> clipboardPicture;
    struct {
        WindowHandle window;
        Rect place;
    } caret;
    Desktop* desktop = nullptr;
    double scale = 1;  // desktop pixels for each pixel of the library
    UserInterface* user = nullptr;
    std::deque<Shown> shown;
};

WindowThread& windowThread();
// Returns null for an invalid handle or a handle of another thread.
Window* findWindow(WindowHandle handle);
// Keeps the memory of a window valid while messages are sent, even if the window is destroyed.
std::shared_ptr<Window> pinWindow(WindowHandle handle);
std::vector<WindowHandle>& siblingsOf(const Window& window);
void wakeDesktop();

UserInterface& currentUser();
void noteShown(Shown::Kind kind, std::u16string caption, std::u16string text);

}  // namespace rowvane
