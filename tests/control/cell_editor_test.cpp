#include "control/cell_editor.h"

#include "control/control.h"
#include "control/window_procedure.h"
#include "core/control_styles.h"
#include "core/definition/compile.h"
#include "core/definition/modify.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/editing/current_cell.h"
#include "data/editing/edited_text.h"
#include "data/editing/row_edit.h"
#include "platform/text/text.h"
#include "platform/window/input.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_paint.h"

using namespace rowvane;

namespace {

// Rows of 20 pixels, with a text and a number each, in a window of 200 by 100.
class TypedCells : public testing::Test {
 protected:
    void open(std::u16string_view objects, std::u16string_view rowvane = u"", int rows = 5,
              std::uint32_t style = 0, std::u16string_view groups = u"") {
        std::u16string data;
        for (int row = 0; row < rows; ++row) data += std::u16string(row ? u"," : u"") + u"\"x\",1";
        std::u16string error;
        auto compiled = rvCompile(
            u"release 10.5; rowvane(units=1 " + std::u16string(rowvane) +
                u") header(height=20) detail(height=20) footer(height=0) table(column=(type=char(10) "
                u"name=a dbname=\"a\" values=\"A\tB/B\tC\") column=(type=number name=n dbname=\"n\")) " +
                std::u16string(groups) + u" data(" + data + u") " + std::u16string(objects),
            &error);
        ASSERT_NE(compiled, nullptr) << toUtf8(error);
        instance = compiled.get();
        id = instance->id;
        window = createWindow({.className = controlWindowClass(),
                               .style = WS_VISIBLE | style,
                               .width = 200,
                               .height = 100,
                               .parameter = reinterpret_cast<void*>(std::uintptr_t{id})});
        (void)compiled.release();
        dispatchMessages();
    }
    void TearDown() override { destroyWindow(window); }

    static std::u16string cell(int column, int place, std::u16string_view more = u"edit.autoselect=yes") {
        return u"column(id=" + fromUtf8(std::to_string(column)) + u" band=detail x=\"" +
               fromUtf8(std::to_string(place * 50)) + u"\" y=\"0\" width=\"50\" height=\"18\" tabsequence=" +
               fromUtf8(std::to_string(place * 10 + 10)) + u' ' + std::u16string(more) + u") ";
    }
    // The place of the editor in the window.
    Point editor() const {
        const Rect place = windowRect(rvInstanceGetCtrl(*instance)->editor().window());
        return {place.left, place.top};
    }
    std::u16string item(int row, int column) { return rvItemGetDisplayText(*instance, row - 1, column); }

    RVInstance* instance = nullptr;
    std::uint32_t id = 0;
    WindowHandle window;
};

}  // namespace

TEST_F(TypedCells, BelongToTheObjectThatWasClicked) {
    open(u"column(id=1 band=header x=\"0\" y=\"0\" width=\"50\" height=\"18\") " + cell(1, 0, u"name=one") +
         cell(1, 1, u"name=two") + cell(2, 2, u"name=n"));
    click(window, {10, 45});
    EXPECT_EQ(editor(), (Point{0, 41}));  // not in the header
    click(window, {60, 45});
    EXPECT_EQ(editor(), (Point{50, 41}));
    typeKey(VK_TAB);
    EXPECT_EQ(instance->table->currentColumn, 2);  // not back to the first object
    setKeyDown(VK_SHIFT, true);
    typeKey(VK_TAB);
    setKeyDown(VK_SHIFT, false);
    EXPECT_EQ(editor(), (Point{50, 41}));
}

TEST_F(TypedCells, MayBeEditedDifferentlyFromRowToRow) {
    open(cell(1, 0, u"name=odd visible=\"0~tif(getrow()=2,0,1)\"") +
         cell(1, 0,
              u"name=even visible=\"0~tif(getrow()=2,1,0)\" checkbox.text=\"\" checkbox.on=\"y\" "
              u"checkbox.off=\"x\""));
    click(window, {10, 25});
    EXPECT_TRUE(rvInstanceGetCtrl(*instance)->editor().isOpen());
    typeKey(VK_DOWN);
    EXPECT_EQ(instance->table->currentRow, 1);
    EXPECT_FALSE(rvInstanceGetCtrl(*instance)->editor().isOpen());
    typeKey(VK_SPACE);
    EXPECT_EQ(item(2, 1), u"y");
}

TEST_F(TypedCells, StandSideBySideInOneBand) {
    open(cell(1, 0, u"row_in_detail=1") + cell(1, 1, u"row_in_detail=2"), u"rows_per_detail=2", 6);
    click(window, {60, 45});
    EXPECT_EQ(currentDataRow(*instance), 3);
    EXPECT_EQ(editor(), (Point{50, 41}));
}

TEST_F(TypedCells, AreEditedInTheirPane) {
    open(u"column(id=1 band=detail x=\"300\" y=\"0\" width=\"50\" height=\"18\" tabsequence=10)", u"", 5,
         WS_HSCROLL | controlCanSplit);
    ASSERT_EQ(rvModify(*instance, u"rowvane.horizontalscrollsplit=50 rowvane.horizontalscrollposition2=280"),
              u"");
    dispatchMessages();
    click(window, {160, 25});
    ASSERT_TRUE(rvInstanceGetCtrl(*instance)->editor().isOpen());
    EXPECT_GT(editor().x, 50);
    typeText(u"right");
    typeKey(VK_TAB);
    EXPECT_EQ(item(1, 1), u"right");
}

TEST_F(TypedCells, TakeWhatTheListShows) {
    for (std::u16string_view style : {u"edit.codetable=yes", u"ddlb.allowedit=yes ddlb.limit=0"}) {
        open(cell(1, 0, style));
        click(window, {10, 25});
        sendMessage(focusWindow(), EM_SETSEL, 0, -1);
        typeText(u"B");
        typeKey(VK_TAB);
        EXPECT_EQ(instance->table->text(*instance->table->row(0), 1), u"C") << toUtf8(style);
        destroyWindow(window);
    }
}

TEST_F(TypedCells, CloseTheirListWhenPeopleGoElsewhere) {
    open(cell(1, 0, u"name=a ddlb.limit=0"));
    DropDown& list = rvInstanceGetCtrl(*instance)->input().dropDown();
    const std::function<void()> reasons[] = {
        [&] { rvSetEditCell(*instance, 1, 1); },
        [&] { rvTableDeleteRow(*instance, 1, RVBuffer::Primary), dispatchMessages(); },
        [&] { rvModify(*instance, u"a.values=\"C\tC\""), dispatchMessages(); },
        [&] {
            click(window, {45, 25});
        },
        [&] {
            doubleClick(window, {45, 25}), click(window, {45, 25});
        },
        [&] { rvModify(*instance, u"rowvane.readonly=yes"), dispatchMessages(); },
    };
    for (const auto& goElsewhere : reasons) {
        rvSetEditCell(*instance, 0, 1);
        dispatchMessages();
        click(window, {45, 25});
        ASSERT_TRUE(list.isOpen());
        sendMessage(window, WM_TIMER, 1);
        goElsewhere();
        EXPECT_FALSE(list.isOpen()) << &goElsewhere - reasons;
    }
}

TEST_F(TypedCells, FindEntriesByTheirFirstLetters) {
    open(cell(1, 0, u"name=a ddlb.limit=0"));
    ASSERT_EQ(rvModify(*instance, u"a.values=\"Blue\t1/Black\t2/Brown\t3\""), u"");
    click(window, {45, 25});
    typeText(u"bla");
    EXPECT_EQ(item(1, 1), u"2");
}

TEST_F(TypedCells, GoWhenTheOwnerEndsTheControlInAScrollBar) {
    open(cell(1, 0), u"", 50, WS_VSCROLL | WS_HSCROLL);
    click(window, {10, 25});
    instance->owner.eventWords[0] = instance->owner.eventWords[1] = ~0u;
    instance->owner.listener = [&](RVInstance&, RVNotifyCode code) {
        if (code == RVNotifyCode::Resized) destroyWindow(window);
    };
    for (int row = 0; row < 49; ++row) rvTableDeleteRow(*instance, 1, RVBuffer::Primary);
    dispatchMessages();
    EXPECT_FALSE(isWindow(window));
}

TEST_F(TypedCells, GoWhenTheOwnerTakesTheirColumnAway) {
    open(cell(1, 0, u"name=a") + cell(2, 1));
    click(window, {10, 25});
    instance->owner.eventWords[0] = instance->owner.eventWords[1] = ~0u;
    instance->owner.listener = [&](RVInstance&, RVNotifyCode code) {
        if (code == RVNotifyCode::RowFocusChanged) rvModify(*instance, u"destroy column a");
    };
    EXPECT_TRUE(rvSetEditCell(*instance, 2, 1));
    dispatchMessages();
    EXPECT_EQ(instance->table->currentRow, 2);
    EXPECT_FALSE(rvInstanceGetCtrl(*instance)->editor().isOpen());
}

TEST_F(TypedCells, HaveNoEditorBelowAClosedNode) {
    open(cell(1, 0), u"processing=8", 5, 0,
         u"group(level=1 by=(\"n\") header.height=20 trailer.height=0) "
         u"tree(type=1 indent=10 selectnodebymouse=yes defaultexpandtolevel=2)");
    click(window, {10, 45});
    ASSERT_TRUE(rvInstanceGetCtrl(*instance)->editor().isOpen());
    click(window, {100, 25});  // the line of the group
    typeText(u"z");
    EXPECT_EQ(item(1, 1), u"x");
    EXPECT_FALSE(instance->editing.changed);
}

TEST_F(TypedCells, HearADoubleClickThatOpensThem) {
    open(cell(1, 0));
    std::vector<RVNotifyCode> events;
    instance->owner.eventWords[0] = ~0u;
    instance->owner.listener = [&](RVInstance&, RVNotifyCode code) {
        if (code == RVNotifyCode::Clicked || code == RVNotifyCode::DoubleClicked) events.push_back(code);
    };
    doubleClick(window, {10, 45});
    EXPECT_EQ(events, (std::vector{RVNotifyCode::Clicked, RVNotifyCode::DoubleClicked}));
    typeText(u"new");  // over the word that is selected now
    typeKey(VK_TAB);
    EXPECT_EQ(item(2, 1), u"new");
}

TEST_F(TypedCells, LeaveEnterToTheOwnerAlsoWhereTheyTakeLines) {
    open(
        u"column(id=1 band=detail x=\"0\" y=\"0\" width=\"50\" height=\"60\" tabsequence=10 "
        u"edit.autoselect=yes)");
    bool keepsEnter = true;
    instance->owner.eventWords[0] = ~0u;
    instance->owner.listener = [&](RVInstance& told, RVNotifyCode code) {
        if (code == RVNotifyCode::KeyAction) told.owner.actionCode = keepsEnter;
    };
    click(window, {10, 25});
    typeText(u"a");
    typeKey(VK_RETURN);
    typeText(u"b");
    keepsEnter = false;
    typeKey(VK_RETURN);
    typeText(u"c");
    typeKey(VK_TAB);
    EXPECT_EQ(item(1, 1), u"ab\r\nc");
}

TEST_F(TypedCells, GoOnWhenTheirNumberIsFull) {
    open(cell(2, 0, u"editmask.mask=\"##0\" editmask.autoskip=yes") + cell(1, 1));
    click(window, {10, 25});
    sendMessage(focusWindow(), EM_SETSEL, 0, -1);
    typeText(u"12");
    EXPECT_EQ(instance->table->currentColumn, 2);
    typeText(u"3");
    EXPECT_EQ(instance->table->currentColumn, 1);
    EXPECT_EQ(item(1, 2), u"123");
}
