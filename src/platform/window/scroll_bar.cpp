/*
 * Stores scroll ranges, and draws and operates both the bars at the edges of a window and the
 * separate control (SB_CTL). Drawing and mouse input share shapeOf, so a press hits what is
 * visible. pressScrollBar stores the press in the scrollDrag of the thread; from there
 * repeatScroll repeats a button or page step, and dragScrollBar follows the mouse until release.
 * The mouse functions only send scroll messages: the thumb moves when the receiver sets a new
 * position.
 */
#include "platform/window/scroll_bar.h"

#include <algorithm>
#include <cstdint>
#include <optional>

#include "platform/window/control_look.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"
#include "platform/window/standard_controls.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_state.h"

namespace rowvane {

// Returns the last position that still shows a full page. Since maximum is inclusive, 0 to 99 with
// a page of 10 gives 90, which shows 90 to 99. A page of 0 or 1 gives 99.
int ScrollInfo::end() const {
    return maximum - std::max(page - 1, 0);
}

int ScrollInfo::after(int code, int thumb) const {
    // 64 bits keep a step beyond either end of the int range from overflowing before the clamp.
    std::int64_t target = position;
    switch (code) {
        case SB_LINEUP:
            --target;
            break;
        case SB_LINEDOWN:
            ++target;
            break;
        case SB_PAGEUP:
            target -= std::max(page, 1);
            break;
        case SB_PAGEDOWN:
            target += std::max(page, 1);
            break;
        case SB_THUMBPOSITION:
        case SB_THUMBTRACK:
            target = thumb;
            break;
        case SB_TOP:
            target = minimum;
            break;
        case SB_BOTTOM:
            target = end();
            break;
        default:
            break;
    }
    return static_cast<int>(std::clamp<std::int64_t>(target, minimum, std::max(end(), minimum)));
}

namespace {

// Returns null for an unknown window and for a bar outside SB_HORZ to SB_CTL, because the number
// is used as an index.
ScrollInfo* findBar(WindowHandle handle, int bar) {
    Window* window = findWindow(handle);
    return window && bar >= SB_HORZ && bar <= SB_CTL ? &window->bars[static_cast<std::size_t>(bar)] : nullptr;
}

}  // namespace

ScrollInfo scrollInfo(WindowHandle window, int bar) {
    ScrollInfo* info = findBar(window, bar);
    return info ? *info : ScrollInfo();
}

int setScrollInfo(WindowHandle window, int bar, const ScrollInfo& info, EmptyBar whenEmpty) {
    ScrollInfo* known = findBar(window, bar);
    if (!known) return 0;
    ScrollInfo kept = info;
    // The corrections build on each other: the page is limited by the corrected range, and the
    // position by the end that follows from both. With 0 to 99 and a page of 10, position 95
    // becomes 90.
    kept.maximum = std::max(kept.maximum, kept.minimum);
    // The full int range has 2^32 values, so the count needs 64 bits, and the page is limited to
    // INT32_MAX before the cast.
    std::int64_t range = std::int64_t{kept.maximum} - kept.minimum + 1;
    kept.page =
        static_cast<int>(std::clamp<std::int64_t>(kept.page, 0, std::min<std::int64_t>(range, INT32_MAX)));
    kept.position = std::clamp(kept.position, kept.minimum, std::max(kept.end(), kept.minimum));
    bool empty = kept.end() <= kept.minimum;
    bool wasEmpty = known->end() <= known->minimum;
    // The comparison needs the old values, so it comes before the assignment.
    if (bar == SB_CTL && kept != *known) invalidateWindow(window, Erase::No);
    *known = kept;
    // A bar that could scroll before and still can is left alone, which avoids the size message
    // from showScrollBar on each update.
    if (bar != SB_CTL && whenEmpty == EmptyBar::Hide && (empty || wasEmpty))
        showScrollBar(window, bar, !empty);
    return kept.position;
}

int setScrollPosition(WindowHandle window, int bar, int position) {
    ScrollInfo info = scrollInfo(window, bar);
    info.position = position;
    return setScrollInfo(window, bar, info);
}

void showScrollBar(WindowHandle handle, int bar, bool show) {
    if (bar == SB_CTL) return showWindow(handle, show);
    Window* window = findWindow(handle);
    if (!window) return;
    // A value that is neither SB_VERT nor SB_HORZ changes both edges.
    std::uint32_t edges = (bar != SB_VERT ? WS_HSCROLL : 0) | (bar != SB_HORZ ? WS_VSCROLL : 0);
    window->style = show ? window->style | edges : window->style & ~edges;
    sendSize(handle);
}

bool isScrollBarShown(WindowHandle window, int bar) {
    if (bar == SB_CTL) return isWindowVisible(window);
    return (windowStyle(window) & (bar == SB_VERT ? WS_VSCROLL : WS_HSCROLL)) != 0;
}

// --- Mouse input

namespace {

// The parts of a bar: a button at each end, and the thumb, which moves between them.
struct BarShape {
    int length;
    int button;
    int thumbStart;
    int thumbLength;
};

bool isVertical(WindowHandle window, int bar) {
    return bar == SB_VERT || (bar == SB_CTL && (windowStyle(window) & SBS_VERT));
}

// Converts a scroll range to pixels. For example, with a length of 200 and buttons of 16, the way
// is 168. A range of 0 to 99 with a page of 25 gives a thumb of 168 * 25 / 100 = 42. Position 30
// of 75 steps gives a start of 126 * 30 / 75 = 50, so the thumb begins at 66.
BarShape shapeOf(const ScrollInfo& info, int length) {
    // On a very short bar the buttons shrink to half the length each.
    int button = std::min(scrollBarBreadth, length / 2);
    std::int64_t way = length - 2 * button;
    std::int64_t range = std::int64_t{info.maximum} - info.minimum + 1;
    std::int64_t thumb = info.page > 0 ? way * info.page / range : scrollBarBreadth;
    // A long range would make the thumb too small to grab. The limit to `way` comes last, so that
    // the thumb never covers the buttons.
    thumb = std::min(std::max<std::int64_t>(thumb, 8), way);
    std::int64_t steps = std::int64_t{info.end()} - info.minimum;
    // Without any steps the thumb stays at the beginning, and the division by zero is avoided.
    std::int64_t start = steps > 0 ? (way - thumb) * (std::int64_t{info.position} - info.minimum) / steps : 0;
    return {length, button, static_cast<int>(button + start), static_cast<int>(thumb)};
}

int lengthOf(WindowHandle window, int bar) {
    Size size = clientSize(window);
    return isVertical(window, bar) ? size.height : size.width;
}

// Returns the position of the mouse along the bar.
int along(WindowHandle window, int bar, Point onScreen) {
    Point inside = screenToClient(window, onScreen);
    return isVertical(window, bar) ? inside.y : inside.x;
}

// Returns the scroll code for a mouse press at this position, or nullopt on the thumb.
std::optional<int> codeAt(const BarShape& shape, int at) {
    // Horizontal bars use the same codes, with up meaning left and down meaning right.
    if (at < shape.button) return SB_LINEUP;
    if (at >= shape.length - shape.button) return SB_LINEDOWN;
    if (at < shape.thumbStart) return SB_PAGEUP;
    if (at >= shape.thumbStart + shape.thumbLength) return SB_PAGEDOWN;
    return std::nullopt;
}

void sendScroll(WindowHandle window, int bar, int code, int position) {
    unsigned message = isVertical(window, bar) ? WM_VSCROLL : WM_HSCROLL;
    WParam what = packWords(code, position);
    if (bar == SB_CTL) {
        // A control reports to its parent and identifies itself in lParam; a bar at the edge
        // reports to its own window, with lParam 0.
        sendMessage(parentOf(window), message, what, window.lParam());
    } else {
        sendMessage(window, message, what);
    }
}

}  // namespace

void pressScrollBar(WindowHandle window, int bar, Point onScreen) {
    ScrollInfo info = scrollInfo(window, bar);
    if (info.end() <= info.minimum || !isWindowEnabled(window)) return;
    BarShape shape = shapeOf(info, lengthOf(window, bar));
    int at = along(window, bar, onScreen);
    const std::optional<int> code = codeAt(shape, at);
    setCapture(window);
    // The last value is the distance from the start of the thumb to the mouse. Dragging subtracts
    // it, so the thumb doesn't jump to the mouse.
    windowThread().scrollDrag = {window, bar, code, at, at - shape.thumbStart};
    if (!code) return;
    constexpr std::uint32_t patience = 400;
    // The drag and the timer are set up before the first message, because its handler can run any
    // code, including code that ends the drag. The first repetition waits longer than the later
    // ones, so that a short click scrolls once.
    setTimer(window, scrollTimer, patience);
    sendScroll(window, bar, *code, 0);
}

void repeatScroll() {
    constexpr std::uint32_t pause = 50;
    const auto drag = windowThread().scrollDrag;
    // Timers repeat by themselves, so this one has to be removed if the drag is over. Otherwise it
    // is set again with the shorter pause.
    killTimer(drag.window, scrollTimer);
    if (!drag.code || captureWindow() != drag.window) return;
    setTimer(drag.window, scrollTimer, pause);
    // Stop when the thumb reaches the mouse.
    const BarShape shape = shapeOf(scrollInfo(drag.window, drag.bar), lengthOf(drag.window, drag.bar));
    // The timer is already running again, so scrolling only pauses while the mouse is off the
    // pressed part and resumes when it returns.
    if (codeAt(shape, along(drag.window, drag.bar, mousePosition())) == drag.code)
        sendScroll(drag.window, drag.bar, *drag.code, 0);
}

bool dragScrollBar(Point onScreen, bool released) {
    auto& held = windowThread().scrollDrag;
    if (!held.window) return false;
    const int at = along(held.window, held.bar, onScreen);
    // Once set, this stays set: a thumb that is pulled away and back to where it was pressed still
    // scrolls.
    held.isPulled |= at != held.pressedAt;
    // The copy outlives the reset of `held` below, and the rest of the function works with it
    // while handlers may change the shared state.
    const auto drag = held;
    const bool isHeld = captureWindow() == drag.window;
    if (released || !isHeld) {
        killTimer(drag.window, scrollTimer);
        held = {};
    }
    // If another window has taken the capture, the drag ends without further scroll messages.
    if (!isHeld) return false;
    if (released) releaseCapture();
    // Don't scroll if the thumb was pressed but not moved: its position in pixels is less exact than the
    // scroll position.
    if (!drag.code && drag.isPulled) {
        ScrollInfo info = scrollInfo(drag.window, drag.bar);
        BarShape shape = shapeOf(info, lengthOf(drag.window, drag.bar));
        std::int64_t way = shape.length - 2 * shape.button - shape.thumbLength;
        std::int64_t moved = at - drag.grip - shape.button;
        std::int64_t steps = std::int64_t{info.end()} - info.minimum;
        // This inverts shapeOf. In its example, with the mouse at 100 and a grip of 10, moved is
        // 100 - 10 - 16 = 74, and the position is 74 * 75 / 126 = 44. The clamp lets the mouse go
        // beyond the ends of the bar.
        int position =
            way > 0 ? static_cast<int>(info.minimum + std::clamp<std::int64_t>(moved, 0, way) * steps / way)
                    : info.minimum;
        sendScroll(drag.window, drag.bar, released ? SB_THUMBPOSITION : SB_THUMBTRACK, position);
    }
    // The handler of the previous message may have destroyed the window.
    if (released && isWindow(drag.window)) sendScroll(drag.window, drag.bar, SB_ENDSCROLL, 0);
    return true;
}

namespace {

void drawBar(Canvas& canvas, const Rect& place, const ScrollInfo& info, bool vertical) {
    BarShape shape = shapeOf(info, vertical ? place.height() : place.width());
    // Turns a stretch along the bar into a rectangle, so that the drawing below serves both
    // directions.
    auto part = [&](int start, int end) {
        return vertical ? Rect{place.left, place.top + start, place.right, place.top + end}
                        : Rect{place.left + start, place.top, place.left + end, place.bottom};
    };
    canvas.fillRect(place, {.color = GetSysColor(COLOR_SCROLLBAR)});
    bool usable = info.end() > info.minimum;
    Color sign = GetSysColor(usable ? COLOR_3DDKSHADOW : COLOR_BTNSHADOW);
    Rect back = part(0, shape.button), forth = part(shape.length - shape.button, shape.length);
    drawArrow(canvas, back, vertical ? Arrow::Up : Arrow::Left, sign);
    drawArrow(canvas, forth, vertical ? Arrow::Down : Arrow::Right, sign);
    if (!usable) return;
    const Rect thumb = part(shape.thumbStart, shape.thumbStart + shape.thumbLength);
    constexpr int space = 3;  // on both sides of the thumb
    constexpr Color gray = 0xC2C2C2;
    canvas.fillRect(vertical ? Rect{thumb.left + space, thumb.top, thumb.right - space, thumb.bottom}
                             : Rect{thumb.left, thumb.top + space, thumb.right, thumb.bottom - space},
                    {.color = gray});
}

class ScrollBarControl final : public Control {
 public:
    using Control::Control;

    LResult handle(unsigned message, WParam wParam, LParam lParam) override {
        if (message == WM_ENABLE) invalidateWindow(window(), Erase::No);
        // The second press of a quick pair arrives as a double click and must scroll like the
        // first.
        if (message != WM_LBUTTONDOWN && message != WM_LBUTTONDBLCLK)
            return Control::handle(message, wParam, lParam);
        auto place = static_cast<std::uintptr_t>(lParam);
        pressScrollBar(window(), SB_CTL, clientToScreen(window(), {lowWord(place), highWord(place)}));
        return 0;
    }

 protected:
    void paint(Canvas& canvas) override {
        Size size = clientSize(window());
        const ScrollInfo info = isWindowEnabled(window()) ? scrollInfo(window(), SB_CTL) : ScrollInfo();
        drawBar(canvas, {0, 0, size.width, size.height}, info, isVertical(window(), SB_CTL));
    }
};

}  // namespace

void drawScrollBars(Canvas& canvas, const Window& window, Point corner) {
    // The bars lie outside the client area, directly at its edges. Each is only as long as the
    // client area, so the square where they would meet isn't drawn here.
    Rect client = clientArea(window).movedBy(corner.x, corner.y);
    bool left = window.exStyle & WS_EX_LEFTSCROLLBAR;
    if (window.style & WS_VSCROLL) {
        int x = left ? client.left - scrollBarBreadth : client.right;
        drawBar(canvas, {x, client.top, x + scrollBarBreadth, client.bottom}, window.bars[SB_VERT], true);
    }
    if (window.style & WS_HSCROLL) {
        drawBar(canvas, {client.left, client.bottom, client.right, client.bottom + scrollBarBreadth},
                window.bars[SB_HORZ], false);
    }
}

std::unique_ptr<Control> makeScrollBar(WindowHandle window) {
    return std::make_unique<ScrollBarControl>(window);
}

}  // namespace rowvane
