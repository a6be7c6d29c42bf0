/*
 * Checks that painting changes a window's image only where the window is invalid, that the image
 * includes child windows, and that a desktop is given the picture and can send messages. The
 * window procedure fills its window with one plain colour, so a single pixel shows who painted
 * there. Tests that open a Painting themselves fill a top window with blue, and a red pixel found
 * later proves that the procedure has painted it again.
 */
#include "platform/window/window_paint.h"

#include "platform/window/message_queue.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"

namespace rowvane {
namespace {

constexpr Color red = 0x0000FF, blue = 0xFF0000;

// Top-level windows are red, and child windows are blue.
LResult colorProcedure(WindowHandle window, unsigned message, WParam wParam, LParam lParam) {
    if (message != WM_PAINT) return defaultWindowProcedure(window, message, wParam, lParam);
    Painting painting(window);
    // isChild() is false for the top window itself, which makes it red.
    painting.canvas().fillRect({0, 0, 100, 100}, {.color = isChild(topLevelOf(window), window) ? blue : red});
    return 0;
}

WindowHandle make(Rect place, WindowHandle parent = {}) {
    registerWindowClass({u"Colored", 0, colorProcedure});
    return createWindow({.className = u"Colored",
                         .style = (parent ? WS_CHILD : 0) | WS_VISIBLE,
                         .x = place.left,
                         .y = place.top,
                         .width = place.width(),
                         .height = place.height(),
                         .parent = parent});
}

Color at(const Image& image, int x, int y) {
    return colorOf(image.at(x, y));
}

TEST(WindowPaint, AnImageContainsAllChildWindows) {
    WindowHandle top = make({5, 5, 35, 25});
    WindowHandle child = make({10, 10, 100, 20}, top);
    dispatchMessages();
    Image image = windowImage(top);
    EXPECT_EQ(image.width, 30);
    EXPECT_EQ(image.height, 20);
    EXPECT_EQ(at(image, 9, 9), red);
    EXPECT_EQ(at(image, 10, 10), blue);
    // The child is 90 pixels wide, but the image ends with the top window at 30x20, so (29, 19) is
    // its last pixel.
    EXPECT_EQ(at(image, 29, 19), blue);
    showWindow(child, false);
    EXPECT_EQ(at(windowImage(top), 10, 10), red);
    destroyWindow(top);
    EXPECT_EQ(windowImage(top).width, 0);
}

TEST(WindowPaint, PaintsOnlyInvalidAreas) {
    WindowHandle top = make({0, 0, 20, 20});
    dispatchMessages();
    {
        invalidateWindow(top, Erase::No);
        // The enclosing block ends this painting before the next area is invalidated.
        Painting painting(top);
        painting.canvas().fillRect({0, 0, 20, 20}, {.color = blue});
    }
    invalidateRect(top, {5, 5, 10, 10}, Erase::No);
    updateWindow(top);
    Image image = windowImage(top);
    EXPECT_EQ(at(image, 4, 5), blue);
    EXPECT_EQ(at(image, 5, 5), red);
    // Right edges are exclusive: the invalid area covers x 5 to 9, and x 10 keeps its blue.
    EXPECT_EQ(at(image, 10, 9), blue);
    destroyWindow(top);
}

TEST(WindowPaint, AreasInvalidatedWhilePaintingArePaintedLater) {
    WindowHandle top = make({0, 0, 20, 20});
    {
        // Nothing has been dispatched yet, so the new window is still invalid as a whole and the
        // blue reaches all of it.
        Painting painting(top);
        painting.canvas().fillRect({0, 0, 20, 20}, {.color = blue});
        invalidateRect(top, {0, 0, 5, 20}, Erase::No);
        // Neither this call nor the dispatch may paint while `painting` is open. The strip stays
        // invalid until the block has ended, and then only x 0 to 4 turn red.
        updateWindow(top);
        dispatchMessages();
        EXPECT_EQ(updateRegion(top), Region({0, 0, 5, 20}));
    }
    dispatchMessages();
    EXPECT_EQ(at(windowImage(top), 4, 4), red);
    EXPECT_EQ(at(windowImage(top), 5, 4), blue);
    destroyWindow(top);
}

TEST(WindowPaint, ADesktopSendsInputAndReceivesThePicture) {
    struct Screen : Desktop {
        WindowHandle closes;
        Image shown;
        void pump() override {
            // The exchange empties `closes` before the message is posted, so WM_CLOSE is sent once
            // however often pump() runs.
            if (closes) postMessage(std::exchange(closes, {}), WM_CLOSE);
        }
        void painted(WindowHandle window) override { shown = windowImage(window); }
    } screen;
    setDesktop(&screen);
    WindowHandle top = make({0, 0, 20, 20});
    screen.closes = top;
    dispatchMessages();
    EXPECT_FALSE(screen.closes);
    EXPECT_EQ(at(screen.shown, 5, 5), red);
    // `screen` is a local object, so its pointer has to be withdrawn before the test ends.
    setDesktop(nullptr);
    destroyWindow(top);
}

TEST(WindowPaint, AWindowCanBeDestroyedWhileItIsPainted) {
    WindowHandle top = make({0, 0, 20, 20});
    Painting painting(top);
    // `painting` outlives its window: both the fill and the destructor at the end of the test run
    // after the window is gone.
    destroyWindow(top);
    painting.canvas().fillRect({0, 0, 20, 20}, {.color = blue});
}

}  // namespace
}  // namespace rowvane
