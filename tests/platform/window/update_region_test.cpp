/*
 * Checks which area of a window still has to be painted after it is invalidated, validated,
 * hidden, moved or destroyed, and how many WM_PAINT messages follow. Each test starts with a
 * visible top window of 100x100 pixels and a 20x20 child at (10, 10), both already painted. The
 * window procedure counts paint messages in `paints` and passes the window to `onPaint`, which
 * decides whether the area is validated. Both are globals that the fixture's constructor sets
 * again for each test.
 */
#include "platform/window/update_region.h"

#include "platform/window/message_queue.h"
#include "platform/window/window_messages.h"

namespace rowvane {
namespace {

int paints = 0;
void (*onPaint)(WindowHandle) = nullptr;

LResult paintProcedure(WindowHandle window, unsigned message, WParam wParam, LParam lParam) {
    if (message != WM_PAINT) return defaultWindowProcedure(window, message, wParam, lParam);
    ++paints;
    if (onPaint) onPaint(window);
    return 0;
}

class UpdateRegionTest : public testing::Test {
 protected:
    UpdateRegionTest() {
        registerWindowClass({u"Painted", 0, paintProcedure});
        top = make(0, {0, 0, 100, 100});
        child = make(WS_CHILD, {10, 10, 30, 30}, top);
        // Must be set before the dispatch, so that the first paint of both windows empties their
        // regions.
        onPaint = validateWindow;
        dispatchMessages();
        paints = 0;
    }
    ~UpdateRegionTest() override { destroyWindow(top); }
    static WindowHandle make(std::uint32_t style, Rect place, WindowHandle parent = {}) {
        return createWindow({.className = u"Painted",
                             .style = style | WS_VISIBLE,
                             .x = place.left,
                             .y = place.top,
                             .width = place.width(),
                             .height = place.height(),
                             .parent = parent});
    }

    WindowHandle top, child;
};

TEST_F(UpdateRegionTest, ContainsExactlyTheInvalidAreas) {
    invalidateRect(top, {-5, -5, 10, 10}, Erase::No);
    invalidateRect(top, {90, 90, 200, 200}, Erase::No);
    // Areas are clipped to the window, so the first one is {0, 0, 10, 10} by now. Validating its
    // upper 5 rows leaves {0, 5, 10, 10}.
    validateRect(top, {0, 0, 10, 5});
    EXPECT_EQ(updateRegion(top).rectangles(), (std::vector<Rect>{{0, 5, 10, 10}, {90, 90, 100, 100}}));
    updateWindow(top);
    updateWindow(top);  // nothing left
    EXPECT_EQ(paints, 1);
    EXPECT_TRUE(dispatchMessages());
    EXPECT_EQ(paints, 1);
}

TEST_F(UpdateRegionTest, ContainsNoHiddenAreas) {
    sendMessage(top, WM_SETREDRAW, 0);
    invalidateWindow(top, Erase::Yes);
    EXPECT_TRUE(updateRegion(top).isEmpty());
    sendMessage(top, WM_SETREDRAW, 1);
    showWindow(top, false);
    invalidateWindow(child, Erase::Yes);
    EXPECT_TRUE(updateRegion(child).isEmpty());
    showWindow(top, true);
    // The region is in the child's own coordinates and therefore begins at 0, not at 10.
    EXPECT_EQ(updateRegion(child).bounds(), (Rect{0, 0, 20, 20}));
}

TEST_F(UpdateRegionTest, ContainsTheAreaThatAChildHasLeft) {
    moveWindow(child, 10, 15, 20, 20);
    // The child moves down by 5 pixels, so only the strip from y 10 to 15 is uncovered.
    EXPECT_EQ(updateRegion(top), Region({10, 10, 30, 15}));
    updateWindow(top);
    showWindow(child, false);
    EXPECT_EQ(updateRegion(top), Region({10, 15, 30, 35}));
    updateWindow(top);
    // The child is hidden by now, so neither moving nor destroying it uncovers anything.
    moveWindow(child, 0, 0, 5, 5);
    destroyWindow(child);
    EXPECT_TRUE(updateRegion(top).isEmpty());
    moveWindow(top, 0, 0, 120, 100);
    EXPECT_EQ(updateRegion(top), Region({100, 0, 120, 100}));
    // Shrinking the window cuts the strip that is still invalid from {100, 0, 120, 100} to 110x50.
    moveWindow(top, 0, 0, 110, 50);
    EXPECT_EQ(updateRegion(top), Region({100, 0, 110, 50}));
}

TEST_F(UpdateRegionTest, IsPaintedOnceEvenIfTheWindowIgnoresIt) {
    // Nothing validates the area now. If WM_PAINT were repeated until the region is empty, the
    // dispatch would not return.
    onPaint = nullptr;
    invalidateWindow(top, Erase::No);
    dispatchMessages();
    EXPECT_EQ(paints, 1);
    // Whichever window is painted first destroys both, so the other one's paint must be dropped
    // and the count rises only from 1 to 2.
    onPaint = [](WindowHandle window) { destroyWindow(topLevelOf(window)); };
    invalidateWindow(child, Erase::No);
    invalidateWindow(top, Erase::No);
    dispatchMessages();
    EXPECT_EQ(paints, 2);
    EXPECT_FALSE(isWindow(top));
}

}  // namespace
}  // namespace rowvane
