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

// What the window system keeps; for its own files only. A procedure may destroy any window, so nothing here
// is held across a message but a handle or a pinned window.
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

    WindowHandle parent;                 // lies in it, or belongs to it when it is at the top level
    std::vector<WindowHandle> children;  // the topmost first; owned ones are not among them
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;
    Rect anchor;                          // of a popup, on the screen
    std::vector<WindowHandle> lastFocus;  // of a top-level window that isn't active

    Size toldSize;  // of the client area, by the last WM_SIZE
    std::array<ScrollInfo, 3> bars;

    std::shared_ptr<WindowSurface> surface;  // of the client area; none until somebody paints
    Region update;                           // in client coordinates
    bool erase = false;
    bool listed = false;  // among the thread's invalid windows
    unsigned validations = 0;
    int paintings = 0;  // under way: until they end no other begins

    bool destroying = false;
    bool toldDestroy = false;
    bool toldGone = false;
    bool redraw = true;

    bool isChild() const { return parent && (style & 0x40000000u); }
    // Messages tell places and sizes in 16 bits each.
    void place(int left, int top, int newWidth, int newHeight) {
        x = std::clamp<int>(left, INT16_MIN, INT16_MAX);
        y = std::clamp<int>(top, INT16_MIN, INT16_MAX);
        width = std::clamp<int>(newWidth, 0, INT16_MAX);
        height = std::clamp<int>(newHeight, 0, INT16_MAX);
    }
};

inline constexpr int scrollBarBreadth = GetSystemMetrics(SM_CXVSCROLL);

// The client area, seen from the window's own left top corner.
Rect clientArea(const Window& window);
// WM_SIZE when the client area has another size than the window knows.
void tellSize(WindowHandle window);

// The next window that WM_PAINT goes to.
WindowHandle nextToPaint();
void invalidateTree(WindowHandle top);

// People turn to another window: nobody tells when they let go of what they hold in this one.
void loseMouse(WindowHandle topLevel);

// The mouse went down on a scroll bar, and what it does until it is up again; false when it holds none.
void pressScrollBar(WindowHandle window, int bar, Point onScreen);
bool dragScrollBar(Point onScreen, bool released);
// The timer of a bar that is held, in place of a message.
void repeatScroll();
inline constexpr std::uintptr_t scrollTimer = UINTPTR_MAX;
// Those at the edges of a window whose corner is here.
void drawScrollBars(Canvas& canvas, const Window& window, Point corner);
// The window with the focus and all that it lies in, up to the top level. Of those the innermost that is
// still there gets it back: a field may go while people are elsewhere.
std::vector<WindowHandle> focusPath();
void focusAgain(const std::vector<WindowHandle>& path);
// True when the dialog that the window is in has used the key up.
bool handleDialogKey(WindowHandle window, int virtualKey);
// The same for a key with Alt, which goes to the control whose text or label has it underlined.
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
    // Since when messages were there without a break. Timers that come due meanwhile wait for the next one: work
    // that takes longer than the pause before it would go on for ever.
    std::optional<std::uint32_t> busySince;
    std::vector<WindowHandle> invalid;  // in the order in which they want to be painted
    std::uint32_t messageTime = 0;
    std::optional<std::uint32_t> toldTime;  // that of the desktop

    WindowHandle focus;
    WindowHandle capture;
    Cursor cursor{arrowCursor, {}};
    std::bitset<256> keysDown;
    Point mouse;
    WindowHandle underMouse;  // a top-level window; none: whichever lies there
    unsigned buttonsDown = 0;
    WindowHandle leaveWanted;
    struct {
        WindowHandle window;
        unsigned message = 0;
        Point place;
        std::uint32_t time = 0;
    } lastPress;
    struct {
        WindowHandle window;
        int bar = 0;
        std::optional<int> code;  // that goes on while the mouse is held; none: the thumb is pulled
        int pressedAt = 0;
        int grip = 0;  // from the thumb's start to the mouse
        bool isPulled = false;
    } scrollDrag;
    std::optional<std::u16string> clipboard;
    std::optional<Image> clipboardPicture;
    struct {
        WindowHandle window;
        Rect place;
    } caret;
    Desktop* desktop = nullptr;
    double scale = 1;  // pixels of the desktop for one of the library's
    UserInterface* user = nullptr;
    std::deque<Shown> shown;
};

WindowThread& windowThread();
// Null for a handle that is stale or of another thread.
Window* findWindow(WindowHandle handle);
// Keeps the window's memory, though not its life, while messages go out.
std::shared_ptr<Window> pinWindow(WindowHandle handle);
std::vector<WindowHandle>& siblingsOf(const Window& window);
void wakeDesktop();

UserInterface& currentUser();
void noteShown(Shown::Kind kind, std::u16string caption, std::u16string text);

}  // namespace rowvane
