/*
 * Performs thousands of random window operations, many of them from inside the messages that other
 * operations cause, and then checks that all windows can still be removed. RandomActions::act()
 * picks windows and an action. The windows that it creates get interfere() as their procedure,
 * which may call act() again before and after the procedure of the class. A depth counter bounds
 * this recursion, and create() limits the number of windows. Single actions are not checked, so a
 * defect shows up as a crash, a hang or a window that remains.
 */
#include <random>

#include "platform/clock.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"
#include "platform/window/scroll_bar.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_paint.h"
#include "tests/support/user_actions.h"

namespace rowvane {
namespace {

// Performs random actions with random windows, also while their messages are processed. The sequence is
// always the same.
class RandomActions {
 public:
    static void act() {
        // At most 7 calls are active at once: the first enters at depth 0 and the last at depth 6.
        if (depth_ > 6) return;
        ++depth_;
        // Both are empty if there are no windows, and both can be the same window, so setParent()
        // also gets a window as its own parent.
        WindowHandle window = any(), other = any();
        switch (dice(20)) {
            case 0:
            case 1:
            case 2:
                create(window);
                break;
            case 3:
                destroyWindow(window);
                break;
            case 4:
                setParent(window, other);
                break;
            case 5:
                showWindow(window, dice(2));
                break;
            case 6:
                // dice(3) is 0 in one of three cases, so windows are enabled twice as often as
                // they are disabled.
                enableWindow(window, dice(3));
                break;
            case 7:
                setFocus(window);
                break;
            case 8:
                setCapture(window);
                break;
            case 9:
                releaseCapture();
                break;
            case 10:
                moveWindow(window, dice(60), dice(60), dice(120), dice(120));
                break;
            case 11:
                invalidateWindow(window, Erase::Yes);
                break;
            case 12:
                updateWindow(window);
                break;
            case 13:
                // The messages dispatched here can act again, so only the two outermost levels,
                // with depth 1 and 2, may do it.
                if (depth_ < 3) dispatchMessages();
                break;
            case 14:
                click(window, {dice(100), dice(100)});
                break;
            case 15:
                drag(window, {dice(100), dice(100)}, {dice(100), dice(100)});
                break;
            case 16:
                typeText(u"a1 ");
                break;
            case 17:
                // Covers the key codes 9 to 48, among them Enter, Escape and the arrow keys.
                typeKey(VK_TAB + dice(40));
                break;
            case 18:
                setTimer(window, 1, 10);
                // One millisecond more than the interval, so the timer is due at the next
                // dispatch.
                systemClock().advance(std::chrono::milliseconds(11));
                break;
            default:
                setScrollInfo(window, dice(3), {0, dice(100), dice(20), dice(100)});
                windowImage(window);
        }
        --depth_;
    }

 private:
    // Returns a number from 0 to sides - 1. `sides` must not be 0, which is why any() handles an
    // empty list first.
    static int dice(int sides) { return static_cast<int>(random_() % static_cast<unsigned>(sides)); }

    static std::vector<WindowHandle> all() {
        std::vector<WindowHandle> found = childrenOf({});
        std::vector<WindowHandle> below = descendantsOf({});
        found.insert(found.end(), below.begin(), below.end());
        return found;
    }
    static WindowHandle any() {
        std::vector<WindowHandle> windows = all();
        if (windows.empty()) return {};
        return windows[static_cast<std::size_t>(dice(static_cast<int>(windows.size())))];
    }

    static void create(WindowHandle near) {
        constexpr std::u16string_view names[] = {u"edit",     u"QFEDIT105", u"BUTTON", u"LISTBOX",
                                                 u"COMBOBOX", u"SCROLLBAR", u"STATIC", u"dialog"};
        // Without this limit, creation, with three of twenty faces, would outpace destruction,
        // with one.
        if (all().size() > 60) return;
        // The low four bits are arbitrary, and each class reads them in its own way. Three of four
        // windows are visible, and WS_CHILD is set only if there is a parent, then in two of three
        // cases.
        std::uint32_t style = static_cast<std::uint32_t>(dice(16)) | (dice(4) ? WS_VISIBLE : 0) |
                              (dice(2) ? WS_VSCROLL : 0) | (near && dice(3) ? WS_CHILD : 0);
        WindowHandle window = createWindow({.className = names[dice(8)],
                                            .text = u"some text",
                                            .style = style,
                                            .x = dice(50),
                                            .y = dice(50),
                                            .width = dice(100),
                                            .height = dice(100),
                                            .parent = near});
        // Set after the creation, so the window's own creation messages reach only the procedure
        // of its class.
        setWindowProcedure(window, interfere);
    }

    static LResult interfere(WindowHandle window, unsigned message, WParam wParam, LParam lParam) {
        if (dice(12) == 0) act();
        // act() may have destroyed the window by now, so the procedure is looked up only here and
        // may be missing.
        WindowProcedure own = classProcedure(window);
        LResult result = own ? own(window, message, wParam, lParam) : 0;
        if (dice(12) == 0) act();
        return result;
    }

    static inline std::mt19937 random_{1};
    static inline int depth_ = 0;
};

TEST(WindowStress, AnyActionIsAllowedDuringAnyMessage) {
    // Stops the clock, so that time passes only through the timer action in act().
    systemClock().advance({});
    for (int i = 0; i < 5000; ++i) RandomActions::act();
    // Top-level windows stop interfering, but their children still do and can even create windows
    // during the clean-up.
    for (WindowHandle window : childrenOf({})) setWindowProcedure(window, classProcedure(window));
    // The list is fetched anew each time, because destroying one window can remove or add others.
    // The bound ends the loop if windows keep appearing.
    for (int tries = 0; tries < 1000 && !childrenOf({}).empty(); ++tries) destroyWindow(childrenOf({})[0]);
    EXPECT_TRUE(childrenOf({}).empty());
    EXPECT_FALSE(focusWindow());
    dispatchMessages();
    systemClock().followMachine();
}

}  // namespace
}  // namespace rowvane
