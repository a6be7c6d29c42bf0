/*
 * Checks the life of windows: their handles, ownership, destruction during messages, focus,
 * timers, properties and the order of queued messages. Windows of the class "Probe" share one
 * procedure, which writes selected messages to the log of the current Probe, runs its hook and
 * then calls the default procedure. The fixture installs its Probe through a global pointer and
 * stops the clock, so timers become due only when a test advances it. Its destructor removes
 * windows and messages, which would otherwise reach the next test in the same thread.
 */
#include "platform/window/window.h"

#include <thread>

#include "platform/clock.h"
#include "platform/window/message_queue.h"
#include "platform/window/window_messages.h"

namespace rowvane {
namespace {

// Records the messages that it receives, and runs `hook` for each of them.
struct Probe {
    // Each entry is a name, the id of the window and a space, as in "blur1 focus2 ".
    std::string log;
    std::function<void(WindowHandle, unsigned)> hook;
};

// While this is null, probeProcedure() behaves like the default procedure.
Probe* probe = nullptr;

// Returns null for messages that the log leaves out. They still reach the hook.
const char* nameOf(unsigned message) {
    switch (message) {
        case WM_CREATE:
            return "create";
        case WM_DESTROY:
            return "destroy";
        case WM_NCDESTROY:
            return "gone";
        case WM_SETFOCUS:
            return "focus";
        case WM_KILLFOCUS:
            return "blur";
        case WM_TIMER:
            return "timer";
        case WM_CAPTURECHANGED:
            return "uncapture";
        case WM_USER:
            return "user";
        default:
            return nullptr;
    }
}

LResult probeProcedure(WindowHandle window, unsigned message, WParam wParam, LParam lParam) {
    if (const char* name = nameOf(message); probe && name) {
        probe->log += name + std::to_string(windowId(window)) + " ";
    }
    // Runs after the log entry, so whatever the hook causes is logged after its cause. The default
    // procedure below may then get a window that the hook has destroyed.
    if (probe && probe->hook) probe->hook(window, message);
    return defaultWindowProcedure(window, message, wParam, lParam);
}

class WindowTest : public testing::Test {
 protected:
    WindowTest() {
        // Registered as "Probe" but created as "probe": class names ignore case.
        registerWindowClass({u"Probe", 0, probeProcedure});
        probe = &probe_;
        systemClock().advance({});  // from now on, the clock does not advance
    }
    ~WindowTest() override {
        // Comes first, because the hook may refer to local variables of a test that has already
        // ended, and destroying the windows would run it.
        probe = nullptr;
        for (WindowHandle window : childrenOf({})) destroyWindow(window);
        // Drops what a test has left in the queue, such as a WM_QUIT.
        while (takeMessage(message_)) {
        }
        systemClock().followMachine();
    }
    static WindowHandle make(int id, WindowHandle parent = {}) {
        return createWindow({.className = u"probe",
                             .style = (parent ? WS_CHILD : 0) | WS_VISIBLE,
                             .width = 100,
                             .height = 50,
                             .parent = parent,
                             .id = id});
    }
    // Empties the log as well, so each check sees only the messages since the previous call.
    std::string takeLog() { return std::exchange(probe_.log, {}); }

    Probe probe_;
    Message message_;
};

TEST_F(WindowTest, LimitsPositionsToTheRangeOfMessages) {
    const WindowHandle window = make(1);
    moveWindow(window, INT32_MAX, INT32_MIN, 40000, INT32_MAX);
    // Positions are limited to -32768 to 32767 and sizes to 32767. The right edge is thus 32767 +
    // 32767 = 65534, and the bottom edge -32768 + 32767 = -1.
    EXPECT_EQ(windowRect(window), (Rect{32767, -32768, 65534, -1}));
}

TEST_F(WindowTest, RefusesOldHandlesWhoseMemoryIsUsedAgain) {
    WindowHandle old = make(1);
    setWindowText(old, u"Rows");
    EXPECT_EQ(windowText(old), u"Rows");
    EXPECT_TRUE(destroyWindow(old));
    WindowHandle fresh = make(2);
    EXPECT_NE(old, fresh);
    EXPECT_FALSE(isWindow(old));
    EXPECT_FALSE(destroyWindow(old));
    EXPECT_EQ(windowText(old), u"");
    EXPECT_FALSE(postMessage(old, WM_USER));
    EXPECT_FALSE(createWindow({.className = u"probe", .style = WS_CHILD, .parent = old}));
    // Numbers that were never handles are refused in the same way as old handles.
    for (std::uintptr_t junk : {std::uintptr_t{1}, std::uintptr_t{0xFFFFFF}, ~std::uintptr_t{0}}) {
        EXPECT_FALSE(isWindow(WindowHandle(junk)));
    }
    EXPECT_TRUE(isWindow(fresh));
}

TEST_F(WindowTest, ThreadsHaveSeparateWindows) {
    WindowHandle mine = make(1);
    setFocus(mine);
    // The second thread sees neither the window nor the focus of the first, which waits in join()
    // meanwhile.
    std::thread([&] {
        EXPECT_FALSE(isWindow(mine));
        EXPECT_FALSE(focusWindow());
        WindowHandle theirs = createWindow({.className = u"probe"});
        EXPECT_TRUE(isWindow(theirs));  // the window is destroyed with its thread
    }).join();
    EXPECT_EQ(focusWindow(), mine);
}

TEST_F(WindowTest, DestroysTheTreeWithItsOwnedWindows) {
    WindowHandle top = make(1);
    WindowHandle child = make(2, top);
    make(3, child);
    // Without WS_CHILD, the parent is only the owner: the popup is destroyed with `top` but is not
    // one of its descendants.
    WindowHandle popup = createWindow({.className = u"probe", .parent = top, .id = 4});
    EXPECT_EQ(parentOf(popup), top);
    EXPECT_FALSE(isChild(top, popup));
    EXPECT_EQ(descendantsOf(top).size(), 2u);
    takeLog();
    destroyWindow(top);
    // The owned window goes first and completely. Then "destroy" runs from the top down and "gone"
    // from the bottom up, so a parent outlasts its children.
    EXPECT_EQ(takeLog(), "destroy4 gone4 destroy1 destroy2 destroy3 gone3 gone2 gone1 ");
    EXPECT_FALSE(isWindow(popup));
}

// An event handler can destroy any window during any message.
TEST_F(WindowTest, HandlersMayDestroyAnyWindow) {
    // `act` makes the child receive the message `moment`, and the hook destroys the victim while
    // that message is processed.
    struct Case {
        unsigned moment;
        int victim;  // 1 the top window, 2 its child that gets the message
        std::function<void(WindowHandle top, WindowHandle child)> act;
    };
    auto focusChild = [](WindowHandle, WindowHandle child) { setFocus(child); };
    auto destroyChild = [](WindowHandle, WindowHandle child) { destroyWindow(child); };
    // Destroying the top window takes the child with it, so in each case the child disappears
    // during its own message. With WM_DESTROY and WM_NCDESTROY, its destruction is already under
    // way.
    const Case cases[] = {
        {WM_USER, 2, [](auto, auto child) { sendMessage(child, WM_USER); }},
        {WM_USER, 1, [](auto, auto child) { sendMessage(child, WM_USER); }},
        {WM_SETFOCUS, 1, focusChild},
        {WM_KILLFOCUS, 1,
         [](auto top, auto child) {
             // The child needs the focus first, or it could not lose it.
             setFocus(child);
             setFocus(top);
         }},
        {WM_DESTROY, 1, destroyChild},
        {WM_NCDESTROY, 1, destroyChild},
        {WM_SHOWWINDOW, 1, [](auto, auto child) { showWindow(child, false); }},
        {WM_SIZE, 1, [](auto, auto child) { moveWindow(child, 1, 1, 1, 1); }},
        {WM_MOVE, 1, [](auto, auto child) { moveWindow(child, 1, 1, 1, 1); }},
        {WM_ENABLE, 1, [](auto, auto child) { enableWindow(child, false); }},
        {WM_CAPTURECHANGED, 1,
         [](auto, auto child) {
             setCapture(child);
             // Destroying the window that has the capture is what causes WM_CAPTURECHANGED.
             destroyWindow(child);
         }},
        {WM_TIMER, 1,
         [](auto, auto child) {
             setTimer(child, 1, 100);
             // Both timers are due at once. The first one destroys the window, so the second must
             // not arrive.
             setTimer(child, 2, 100);
             systemClock().advance(std::chrono::milliseconds(100));
             dispatchMessages();
         }},
    };
    for (const Case& now : cases) {
        SCOPED_TRACE(now.moment);
        WindowHandle top = make(1);
        WindowHandle child = make(2, top);
        int times = 0;
        probe_.hook = [&](WindowHandle window, unsigned message) {
            if (window != child || message != now.moment) return;
            // Counted before the destruction, which sends more messages through this hook. If the
            // child got WM_DESTROY a second time, the count would be 2.
            ++times;
            destroyWindow(now.victim == 1 ? top : child);
        };
        now.act(top, child);
        // The hook refers to variables of this pass of the loop, so it must not outlast them.
        probe_.hook = nullptr;
        EXPECT_EQ(times, 1);
        EXPECT_FALSE(isWindow(child));
        EXPECT_EQ(isWindow(top), now.victim == 2);
        // Does nothing if the top window was the victim, because its handle is refused.
        destroyWindow(top);
        EXPECT_TRUE(childrenOf({}).empty());
        EXPECT_FALSE(focusWindow());
        EXPECT_FALSE(captureWindow());
    }
}

TEST_F(WindowTest, CreationCanBeRefused) {
    EXPECT_FALSE(createWindow({.className = u"nobody"}));
    EXPECT_FALSE(createWindow({.className = u"probe", .style = WS_CHILD}));
    // A window destroyed during WM_CREATE counts as refused: createWindow() returns an empty
    // handle.
    probe_.hook = [](WindowHandle window, unsigned message) {
        if (message == WM_CREATE) destroyWindow(window);
    };
    EXPECT_FALSE(make(1));
}

TEST_F(WindowTest, FocusChangesNotifyBothWindowsAndLeaveHiddenOnes) {
    WindowHandle top = make(1);
    WindowHandle child = make(2, top);
    setFocus(top);
    takeLog();
    EXPECT_EQ(setFocus(child), top);
    EXPECT_EQ(takeLog(), "blur1 focus2 ");
    // Hiding the child hands its focus to the parent. A child that is hidden and disabled cannot
    // take it back.
    showWindow(child, false);
    EXPECT_EQ(focusWindow(), top);
    enableWindow(child, false);
    setFocus(child);
    EXPECT_EQ(focusWindow(), top);
    destroyWindow(top);
    EXPECT_FALSE(focusWindow());
}

TEST_F(WindowTest, SlowTimersDoNotBlockOtherMessages) {
    WindowHandle window = make(1);
    dispatchMessages();
    int count = 0;
    probe_.hook = [&](WindowHandle, unsigned message) {
        // Each timer message sets the timer again and lets 50 ms pass, so the next one is due
        // before the hook returns. dispatchMessages() must still return after one of them. The
        // limit of 10 makes the test fail instead of running forever.
        if (message != WM_TIMER || ++count > 10) return;
        setTimer(window, 1, 10);
        systemClock().advance(std::chrono::milliseconds(50));
    };
    setTimer(window, 1, 10);
    systemClock().advance(std::chrono::milliseconds(50));
    for (int turn = 1; turn <= 2; ++turn) {
        EXPECT_TRUE(dispatchMessages());
        EXPECT_EQ(count, turn);
    }
}

TEST_F(WindowTest, ProcessesPostedMessagesThenQuitThenPaintingAndTimers) {
    WindowHandle window = make(1);
    WindowHandle doomed = make(2);
    setTimer(window, 7, 100);
    setTimer(window, 8, 300);
    postQuit(3);
    // This message disappears with its window, so "user2" is not logged.
    postMessage(doomed, WM_USER);
    postMessage(window, WM_USER);
    destroyWindow(doomed);
    takeLog();
    systemClock().advance(std::chrono::milliseconds(150));
    // The posted message is processed although the quit was requested earlier. The result is false
    // because of the quit, and WM_QUIT itself stays in the queue for takeMessage().
    EXPECT_FALSE(dispatchMessages());
    EXPECT_EQ(takeLog(), "user1 ");
    EXPECT_TRUE(takeMessage(message_));
    EXPECT_EQ(message_.message, WM_QUIT);
    EXPECT_EQ(message_.wParam, 3u);
    // Painting comes before timer 7, although that timer was already due.
    EXPECT_TRUE(takeMessage(message_));
    EXPECT_EQ(message_.message, WM_PAINT);
    dispatchMessage(message_);
    EXPECT_TRUE(takeMessage(message_));
    EXPECT_EQ(message_.message, WM_TIMER);
    EXPECT_EQ(message_.wParam, 7u);
    // Only 150 ms have passed, so timer 8 with its 300 ms is not due. It still exists and can be
    // killed once.
    EXPECT_FALSE(takeMessage(message_));
    EXPECT_TRUE(killTimer(window, 8));
    EXPECT_FALSE(killTimer(window, 8));
}

TEST_F(WindowTest, PropertiesStayUntilTheyAreRemoved) {
    WindowHandle window = make(1);
    setWindowProperty(window, u"rvprop", 5);
    // Replaces the 5 instead of adding a second entry. After the removal, the property reads as 0.
    setWindowProperty(window, u"rvprop", 6);
    EXPECT_EQ(windowProperty(window, u"rvprop"), 6u);
    EXPECT_EQ(removeWindowProperty(window, u"rvprop"), 6u);
    EXPECT_EQ(windowProperty(window, u"rvprop"), 0u);
}

}  // namespace
}  // namespace rowvane
