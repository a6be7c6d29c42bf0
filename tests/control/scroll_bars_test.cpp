/*
 * Scrolls report windows by bar messages, mouse, wheel, keys and property changes, and checks
 * which rows and which horizontal offset they show afterwards. A test opens a window with the
 * cells, rows and styles it needs, sends input and reads the position back from the instance.
 * Layout may wait for messages, so a position is settled only after these are dispatched;
 * firstRow() does that itself, across() doesn't. A test that opens several windows destroys each
 * before the next.
 */
#include "control/scroll_bars.h"

#include "control/button_action.h"
#include "control/scroll_actions.h"
#include "core/control_styles.h"
#include "data/editing/accept_text.h"
#include "data/editing/current_cell.h"
#include "data/editing/row_edit.h"
#include "objects/tree_settings.h"
#include "platform/clock.h"
#include "platform/window/message_queue.h"
#include "platform/window/scroll_bar.h"
#include "rowvane/window.h"
#include "tests/control/edited_cells.h"
#include "tests/support/user_actions.h"
#include "tests/support/with_values.h"

using namespace rowvane;

namespace {

class ScrollBars : public EditedCells {
 protected:
    int firstRow() {
        dispatchMessages();
        return instance->table->firstVisibleRow;
    }
    int across() { return textToLong(describeProperties(*instance, u"rowvane.horizontalscrollposition")); }
};

}  // namespace

TEST_F(ScrollBars, ScrollWhenTheThumbIsReleased) {
    // Without the live style, tracking leaves the rows alone until the thumb is released; with it,
    // they move at once.
    for (std::uint32_t style : {0u, controlScrollsLive}) {
        open(cell(1, 0), u"", 50, WS_VSCROLL | style);
        const int end = scrollInfo(window, SB_VERT).end();
        sendMessage(window, WM_VSCROLL, packWords(SB_THUMBTRACK, end));
        EXPECT_EQ(firstRow() > 0, style != 0);
        sendMessage(window, WM_VSCROLL, packWords(SB_THUMBPOSITION, end));
        EXPECT_GT(firstRow(), 40);
        destroyWindow(window);
    }
}

TEST_F(ScrollBars, StartAtTheRightEndOfARightToLeftWindow) {
    exStyle = WS_EX_RTLREADING | WS_EX_LEFTSCROLLBAR;
    open(cell(1, 0) + cell(2, 9), u"", 5, WS_HSCROLL);
    // The content is 500 wide, so its right end is at 500 - 200 = 300. When the window shrinks to
    // 150, the offset follows to 500 - 150 = 350.
    EXPECT_EQ(across(), 300);
    moveWindow(window, 0, 0, 150, 100);
    dispatchMessages();
    EXPECT_EQ(across(), 350);
    // From here on the offset is the user's choice. At a width of 600 everything fits and at 200
    // it no longer does, yet the window mustn't jump to the right end again.
    sendMessage(window, WM_HSCROLL, SB_LEFT);
    for (const int width : {600, 200}) {
        moveWindow(window, 0, 0, width, 100);
        dispatchMessages();
        EXPECT_EQ(across(), 0) << "the user has scrolled";
    }
    destroyWindow(window);
    open(cell(1, 0) + cell(2, 9));
    EXPECT_EQ(across(), 0) << "without a scroll bar, the first column couldn't be reached";
}

TEST_F(ScrollBars, ScrollWithEachClickAndWhileTheButtonIsHeld) {
    open(cell(1, 0), u"", 5000, WS_VSCROLL);
    const int x = windowRect(window).right - 5, bottom = clientToScreen(window, {0, 95}).y;
    // Time now stands still unless the test advances it, so the three clicks below come without
    // any delay. followMachine() at the end gives the clock back to the other tests.
    systemClock().advance({});
    const auto pressAt = [](Point onScreen) {
        moveMouse(onScreen);
        pressMouse();
    };
    for (int row : {1, 2, 3}) {  // even if the clicks follow each other quickly
        pressAt({x, bottom});
        EXPECT_EQ(firstRow(), row);
        releaseMouse(MouseButton::Left);
    }
    pressAt({x, bottom});
    systemClock().advance(std::chrono::seconds(1));
    // The press scrolls from 3 to 4, and holding the button for a second adds one more row.
    EXPECT_EQ(firstRow(), 5);
    releaseMouse(MouseButton::Left);
    systemClock().advance(std::chrono::seconds(1));
    EXPECT_EQ(firstRow(), 5);
    // A click on the thumb doesn't scroll.
    pressAt({x, clientToScreen(window, {0, 20}).y});
    releaseMouse(MouseButton::Left);
    EXPECT_EQ(firstRow(), 5);
    systemClock().followMachine();
}

TEST_F(ScrollBars, AlignToAPageWhenTheWindowHeightChanges) {
    open(cell(1, 0), u"", 30, 0, u"group(level=1 by=(\"n\") header.height=10 trailer.height=0) ");
    turnWheel(0);
    sendMessage(window, WM_VSCROLL, SB_PAGEDOWN);
    EXPECT_GT(firstRow(), 0);
    // A higher window has longer pages. The row that began the second page now belongs to the
    // first one, so the position goes back to 0.
    moveWindow(window, 0, 0, 200, 130);
    EXPECT_EQ(firstRow(), 0);
}

TEST_F(ScrollBars, SkipNoRowOfAGroupWithTheWheel) {
    open(cell(1, 0), u"", 30, 0, u"group(level=1 by=(\"n\") header.height=10 trailer.height=0) ");
    click(window, {10, 45});
    for (int notch = 0, seen = 0; firstRow() + 3 < 30 && notch < 30; ++notch) {
        EXPECT_LE(firstRow(), seen + 1);
        // The next position may start at most one row after the last row seen here, or a row would
        // have passed unseen. The limit of 30 notches ends the loop if scrolling gets stuck.
        seen = instance->table->lastVisibleRow;
        turnWheel(-120);
    }
    EXPECT_GE(firstRow() + 3, 30);
    for (int code : {SB_PAGEUP, SB_LINEDOWN, SB_PAGEDOWN}) sendMessage(window, WM_VSCROLL, code);
    EXPECT_GE(firstRow() + 3, 30);
    ASSERT_EQ(modifyProperties(*instance, u"rowvane.scrollbypage=yes"), u"");
    sendMessage(window, WM_VSCROLL, SB_TOP);
    // The comma operator calls firstRow() for its dispatch alone; otherwise lastVisibleRow could
    // still belong to the position before SB_TOP.
    const int next = (firstRow(), instance->table->lastVisibleRow + 1);
    turnWheel(-120);
    EXPECT_EQ(firstRow(), next);
}

TEST_F(ScrollBars, AllowTheEventHandlerToRemoveAllRows) {
    open(cell(1, 0), u"", 70, WS_VSCROLL);
    instance->owner.eventWords[0] = instance->owner.eventWords[1] = ~0u;
    instance->owner.listener = [](RVInstance& told, RVNotifyCode code) {
        // sendMessage() returns after the reset is done, so the code that sent the notification
        // goes on with a table that has lost its rows.
        if (code == RVNotifyCode::ScrolledVertically) sendMessage(WindowHandle(told.window), RV_MSG_RESET);
    };
    turnWheel(-120);
    EXPECT_EQ(instance->table->rowCount(), 0);
}

TEST_F(ScrollBars, StayHiddenIfOnlyTheOtherBarWouldNeedThem) {
    open(cell(1, 0), u"", 3, WS_VSCROLL | WS_HSCROLL);
    moveWindow(window, 0, 0, 200, 90);  // the rows need 81 pixels of this height
    // Both bars are forced on to begin with. The horizontal one takes height that the rows need,
    // which would justify the vertical one, but neither may be the reason for the other.
    showScrollBar(window, SB_BOTH, true);
    dispatchMessages();
    EXPECT_FALSE(isScrollBarShown(window, SB_VERT));
    EXPECT_FALSE(isScrollBarShown(window, SB_HORZ));
}

TEST_F(ScrollBars, ShowTheCurrentRecordInAFormAsHighAsItsWindow) {
    for (const int header : {0, 20})
        for (const int difference : {-1, 0, 1}) {
            // With a header of 20 the records are 79, 80 or 81 high in the 80 pixels below it. At
            // 79 a strip of the next record is already visible, but the window must still scroll
            // to put the current one first.
            open(cell(1, 0));
            const std::u16string heights = u"rowvane.header.height=" + fromUtf8(std::to_string(header)) +
                                           u" rowvane.detail.height=" +
                                           fromUtf8(std::to_string(100 - header + difference));
            ASSERT_EQ(modifyProperties(*instance, heights), u"");
            dispatchMessages();
            click(window, {10, header + 10});
            for (int row = 1; row < 4; ++row) {
                typeKey(VK_RETURN);
                EXPECT_EQ(firstRow(), row) << header << ' ' << difference;
                EXPECT_EQ(currentDataRow(*instance), row);
            }
            destroyWindow(window);
        }
}

TEST_F(ScrollBars, FollowTheCurrentCellInRowsHigherThanTheWindow) {
    // A record is 200 high in a window of 100 and its second cell starts at 150, so its two cells
    // can't be visible together and each Tab has to scroll.
    open(cell(1, 0) + uR"(column(id=2 band=detail x="0" y="150" width="50" height="18" tabsequence=20))");
    ASSERT_EQ(modifyProperties(*instance, u"rowvane.detail.height=200"), u"");
    click(window, {10, 30});
    for (int key : {VK_TAB, VK_TAB, VK_TAB, VK_PRIOR, VK_NEXT}) {
        typeKey(key);
        dispatchMessages();
        EXPECT_TRUE((Rect{0, 20, 200, 82}).contains(editor())) << editor().y;
    }
    EXPECT_EQ(firstRow(), 1);
    // Deleting the last row makes another row current, and the window has to follow to its editor.
    for (int action : {RV_ACTION_LAST_ROW, RV_ACTION_DELETE_ROW}) {
        runAction(*instance, action);
        dispatchMessages();
        EXPECT_TRUE((Rect{0, 20, 200, 82}).contains(editor())) << editor().y;
    }
}

TEST_F(ScrollBars, FollowACurrentCellThatHasSlidToTheLeft) {
    // The cell slides to the left if the wide text before it is hidden, as in the second row.
    open(uR"=(
        text(band=detail x="0" y="0" width="400" height="18" text="" visible="1~tif(getrow()=2,0,1)")
        column(id=1 name=a band=detail x="400" y="0" width="50" height="18" slideleft=yes tabsequence=10))=");
    // Rows count from 1 here. In row 1 the cell ends at 400 + 50 = 450, so the window of 200
    // scrolls by 250; in row 2 it has slid to 0. Row 0 doesn't exist and leaves the offset alone.
    for (auto [row, scrolled] : {std::pair(0, 0), {1, 250}, {2, 0}}) {
        scroll(*instance, ScrollAction::ToRow, row);
        EXPECT_EQ(across(), scrolled) << row;
    }
}

// Each way of scrolling shows every row, and every part of a row that is higher than the window.
TEST_F(ScrollBars, ReachEveryRowPageByPage) {
    // In the third case the group header and the first record together, 60 + 120 = 180, exceed the
    // window of 170, though the record alone would fit.
    const struct {
        std::u16string_view report, bands;
        int height;
        std::u16string_view change;
        bool isHigh;  // keys skip the rest of a row, but the wheel and the scroll bar don't
    } cases[] = {
        {u"", u"", 100, u"rowvane.detail.height=150", true},
        {u"", u"", 400, u"rowvane.detail.height=150 rowvane.detail.height.autosize=yes", false},
        {u"", u"group(level=1 by=(\"n\") header.height=60 trailer.height=0) ", 170,
         u"rowvane.detail.height=120", true},
        {u"", u"", 100, u"rowvane.detail.height=20", false},
        {u"", u"group(level=1 by=(\"getrow()\") header.height=20 trailer.height=20) ", 100,
         u"rowvane.detail.height=20", false},
    };
    for (const auto& [report, bands, height, change, isHigh] : cases) {
        open(cell(1, 0), report, 10, WS_VSCROLL, bands);
        ASSERT_EQ(modifyProperties(*instance, change), u"");
        moveWindow(window, 0, 0, 200, height);
        dispatchMessages();
        click(window, {10, isHigh && !bands.empty() ? 85 : 25});
        const ReportView& view = rvInstanceGetCtrl(*instance)->view();
        const std::int64_t page = view.frame().rows.height;
        for (int down : {VK_NEXT, SB_PAGEDOWN, -120}) {
            const int up = down == VK_NEXT ? VK_PRIOR : down == SB_PAGEDOWN ? SB_PAGEUP : 120;
            for (int step : {down, up}) {
                int moves = 0;
                // Ends when a step no longer changes the offset; -1 lets the first step run, and
                // 40 stops a loop that doesn't settle. The last step without effect counts too, so
                // the 3 moves demanded below mean at least two real ones.
                for (std::int64_t before = -1; before != view.scrollY && moves < 40; ++moves) {
                    before = view.scrollY;
                    const int row = firstRow(), last = instance->table->lastVisibleRow;
                    if (down == VK_NEXT)
                        typeKey(step);
                    else if (down == SB_PAGEDOWN)
                        sendMessage(window, WM_VSCROLL, static_cast<WParam>(step));
                    else
                        turnWheel(step);
                    dispatchMessages();
                    // Together these two checks mean that no row is passed over: the new first row
                    // comes at the latest right after the old last one, and the new last row is at
                    // least the one before the old first one.
                    EXPECT_LE(firstRow(), last + 1) << toUtf8(change) << step;
                    EXPECT_GE(instance->table->lastVisibleRow, row - 1) << toUtf8(change) << step;
                    // Keys may skip the rest of a high row but not a second row. In the other
                    // cases a step of more than a page would pass over a part unseen.
                    if (isHigh && down == VK_NEXT)
                        EXPECT_LE(std::abs(firstRow() - row), 1) << toUtf8(change);
                    else
                        EXPECT_LE(std::abs(view.scrollY - before), page) << toUtf8(change) << step;
                }
                EXPECT_GE(moves, 3) << toUtf8(change) << step;
                EXPECT_EQ(step == down ? instance->table->lastVisibleRow : firstRow(), step == down ? 9 : 0)
                    << toUtf8(change) << step;
            }
        }
        destroyWindow(window);
    }
}

TEST_F(ScrollBars, FollowTheSelectedNodeOfATree) {
    open(cell(1, 0), u"processing=8", 30, 0, uR"(
        group(level=1 by=("n") header.height=10 trailer.height=0)
        tree(type=1 indent=10 selectnodebymouse=yes defaultexpandtolevel=2))");
    click(window, {150, 25});  // the group
    // The selection goes as many steps up as down and so ends at the group again, where the check
    // after the loop expects the offset 0.
    for (int key : {VK_DOWN, VK_UP})
        for (int node = 0; node < 31; ++node) {
            typeKey(key);
            const int row = instance->tree->state.selected(*instance)->row;
            EXPECT_LE(firstRow(), row);
            EXPECT_GE(instance->table->lastVisibleRow, row);
            EXPECT_EQ(instance->table->currentRow, row);
        }
    // The header of the first group is visible.
    EXPECT_EQ(describeProperties(*instance, u"rowvane.verticalscrollposition"), u"0");
}

TEST_F(ScrollBars, ScrollThroughAHighRowOfATreeByPages) {
    open(cell(1, 0), u"processing=8", 30, 0, uR"(
        group(level=1 by=("n") header.height=10 trailer.height=0)
        tree(type=1 indent=10 defaultexpandtolevel=2))");
    // One row is as high as the whole window. If paging up got stuck at it, the limit of 40 would
    // end the loop and the check below would fail.
    ASSERT_EQ(setDetailHeight(*instance, 5, 5, 100), 0);
    sendMessage(window, WM_VSCROLL, SB_BOTTOM);
    for (int page = 0; page < 40 && firstRow() > 0; ++page) sendMessage(window, WM_VSCROLL, SB_PAGEUP);
    EXPECT_EQ(firstRow(), 0);
}

TEST_F(ScrollBars, ReturnToTheCurrentCellWhenTheUserTypes) {
    open(cell(1, 0) + cell(1, 1) + cell(1, 2) + cell(2, 3) + cell(1, 4) + cell(2, 5), u"", 30);
    click(window, {10, 30});
    typeKey(VK_END);
    for (char16_t letter : {u'x', u'y', u'z'}) {
        typeText({&letter, 1});
        // SB_RIGHT has the same value as SB_BOTTOM, so it serves for both directions. The editor
        // closes when its cell leaves the window, but the typed text must survive until the next
        // letter brings the cell back.
        sendMessage(window, letter == u'x' ? WM_VSCROLL : WM_HSCROLL, SB_RIGHT);
        dispatchMessages();
        EXPECT_FALSE(rvInstanceGetCtrl(*instance)->editor().isOpen());
    }
    typeKey(VK_BACK);
    // The cell held x; the three letters made it xxyz, and Backspace removed the z.
    EXPECT_EQ(instance->editing.typedText, u"xxy");
    sendMessage(window, WM_VSCROLL, SB_BOTTOM);
    dispatchMessages();
    typeKey(VK_HOME);
    typeText(u"z");
    EXPECT_EQ(instance->editing.typedText, u"zxxy");
    EXPECT_EQ(firstRow() + across(), 0);
}

TEST_F(ScrollBars, ReturnToACellThatAKeyChanges) {
    using Case = std::pair<std::u16string_view, int>;
    for (auto [style, key] : {Case{uR"(checkbox.text="" checkbox.on="x" checkbox.off="y")", VK_SPACE},
                              Case{u"radiobuttons.columns=1", VK_RIGHT}, Case{u"ddlb.limit=0", VK_DOWN}}) {
        open(cell(2, 0) + cell(1, 1, style), u"", 30);
        click(window, {10, 30});
        typeKey(VK_TAB);
        sendMessage(window, WM_VSCROLL, SB_BOTTOM);
        // The cell must be out of sight by now, or the check after the key would prove nothing.
        ASSERT_GT(firstRow(), 0);
        typeKey(key);
        EXPECT_EQ(firstRow(), 0);
        EXPECT_TRUE(acceptText(*instance));
        EXPECT_NE(item(1, 1), u"x") << key;
        destroyWindow(window);
    }
}

TEST_F(ScrollBars, LeaveNoEmptySpaceInALargerWindow) {
    open(cell(1, 0) + cell(2, 1) + cell(1, 2) + cell(2, 3) + cell(1, 4) + cell(2, 5), u"", 30);
    sendMessage(window, WM_HSCROLL, SB_RIGHT);
    sendMessage(window, WM_VSCROLL, SB_BOTTOM);
    ASSERT_GT(across(), 0);
    const int first = firstRow();
    // Both offsets were at their largest for the small window. The new width holds all columns, so
    // the horizontal offset becomes 0, and earlier rows fill the added height while row 29 stays
    // the last.
    moveWindow(window, 0, 0, 1000, 150);
    dispatchMessages();
    EXPECT_EQ(across(), 0);
    EXPECT_LT(firstRow(), first);
    EXPECT_EQ(instance->table->lastVisibleRow, 29);
}

TEST_F(ScrollBars, ReachTheEndOfALongRichText) {
    std::u16string text;
    for (int line = 0; line < 40; ++line) text += u"Dear\\par ";
    const std::u16string letter = withValues({text}, uR"(
        release 10.5; rowvane(units=1 processing=7)
        table(column=(type=number name=n dbname="n"))
        data(1, 2, 3)
        detail(text="{\rtf1 {}}"))");
    show(letter, WS_VSCROLL);
    sendMessage(window, WM_VSCROLL, SB_BOTTOM);
    const ReportView& view = rvInstanceGetCtrl(*instance)->view();
    EXPECT_GT(view.scrollY, 0);
    // The offset and the visible height add up to the whole layout, so the end of the text is
    // reached and not passed.
    EXPECT_EQ(view.scrollY + view.frame().rows.height, view.layout.height());
}

TEST_F(ScrollBars, ScrollByColumnsInAGrid) {
    open(cell(1, 0) + cell(2, 1) + cell(1, 2) + cell(2, 3) + cell(1, 4) + cell(2, 5), u"processing=1");
    sendMessage(window, WM_HSCROLL, SB_LINERIGHT);
    EXPECT_EQ(across(), 25);  // one usual step, because the next column is more than two steps away
    sendMessage(window, WM_HSCROLL, SB_LINERIGHT);
    EXPECT_EQ(across(), 52);
    moveMouse({10, 30});
    // A full notch is 120, so this half doesn't scroll yet; it is kept, and the second half
    // completes the notch.
    turnWheel(-60, WheelWay::Across);
    EXPECT_EQ(across(), 52);
    turnWheel(-60, WheelWay::Across);
    EXPECT_LT(across(), 52);
}

TEST_F(ScrollBars, KeepTheFirstRowWhenTheWindowWidthChanges) {
    const std::u16string_view groups = u"group(level=1 by=(\"n\") header.height=10 trailer.height=0) ";
    for (std::uint32_t style : {0u, controlCanSplit}) {
        open(cell(1, 0) + cell(2, 9), u"", 30, WS_VSCROLL | WS_HSCROLL | style, groups);
        sendMessage(window, WM_VSCROLL, SB_PAGEDOWN);
        const int first = firstRow();
        ASSERT_GT(first, 0);
        // A wide window has no horizontal scroll bar, which would cover rows.
        for (int width : {220, 1000, 200}) {
            // Unlike a change of the height, which aligns the rows to a page, a change of the
            // width must leave the first row in place.
            moveWindow(window, 0, 0, width, 100);
            EXPECT_EQ(firstRow(), first) << style << ", " << width;
        }
        destroyWindow(window);
    }
}

TEST_F(ScrollBars, KeepTheFirstRowWhenAZoomNeedsAnotherBar) {
    open(cell(1, 0) + cell(2, 2), u"", 30, WS_VSCROLL | WS_HSCROLL,
         u"group(level=1 by=(\"n\") header.height=10 trailer.height=0) ");
    sendMessage(window, WM_VSCROLL, SB_PAGEDOWN);
    const int first = firstRow();
    ASSERT_GT(first, 0);
    ASSERT_FALSE(isScrollBarShown(window, SB_HORZ));
    // The cells are 150 wide and fit beside the vertical bar. At 130 percent they take 195 of the
    // 200 pixels, too many beside that bar, so the horizontal one appears, and the first row must
    // stay.
    ASSERT_EQ(modifyProperties(*instance, u"rowvane.zoom=130"), u"");
    EXPECT_EQ(firstRow(), first);
    EXPECT_TRUE(isScrollBarShown(window, SB_HORZ));
}

TEST_F(ScrollBars, ScrollByOneRowIfOnlyOneRowFits) {
    open(cell(1, 0), u"", 30);
    moveWindow(window, 0, 0, 200, 50);
    dispatchMessages();
    click(window, {10, 25});
    // A notch that went further than the single visible row would pass over rows.
    turnWheel(-120);
    EXPECT_EQ(firstRow(), 1);
}

TEST_F(ScrollBars, ScrollRecordByRecordInAFormAsHighAsTheWindow) {
    open(cell(1, 0) + cell(2, 1), u"", 5, WS_VSCROLL);
    ASSERT_EQ(modifyProperties(*instance, u"rowvane.header.height=0 rowvane.detail.height=100"), u"");
    const auto position = [&] {
        dispatchMessages();
        return textToLong(describeProperties(*instance, u"rowvane.verticalscrollposition"));
    };
    for (const int code : {SB_LINEDOWN, SB_PAGEDOWN, SB_LINEDOWN, SB_PAGEDOWN, SB_LINEDOWN}) {
        const int before = position();
        sendMessage(window, WM_VSCROLL, packWords(code, 0));
        // Five records of 100 in a window of 100 end at the offset 400, so the fifth step stays
        // there.
        EXPECT_EQ(position(), std::min(before + 100, 400)) << before;
    }
    sendMessage(window, WM_VSCROLL, packWords(SB_BOTTOM, 0));
    EXPECT_EQ(position(), 400);
    for (const int code : {SB_LINEUP, SB_PAGEUP, SB_LINEUP, SB_PAGEUP}) {
        const int before = position();
        sendMessage(window, WM_VSCROLL, packWords(code, 0));
        EXPECT_EQ(position(), before - 100);
    }
}

TEST_F(ScrollBars, AreReplacedByTheZoomWhileCtrlIsHeld) {
    open(cell(1, 0), u"", 30);
    click(window, {10, 25});
    setKeyDown(VK_CONTROL, true);
    turnWheel(120);
    ASSERT_EQ(modifyProperties(*instance, u"rowvane.print.preview=yes rowvane.print.preview.zoom=20"), u"");
    // In the preview the wheel changes the preview's own zoom, from 20 to 10, where it stops. The
    // ordinary zoom keeps the 110 from the notch before.
    for (int notch = 0; notch < 3; ++notch) turnWheel(-120);  // the smallest zoom is 10
    setKeyDown(VK_CONTROL, false);
    EXPECT_EQ(describeProperties(*instance, u"rowvane.zoom rowvane.print.preview.zoom"), u"110\n10");
}
