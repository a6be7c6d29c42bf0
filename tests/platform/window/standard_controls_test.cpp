#include "platform/draw/system_table.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_paint.h"
#include "tests/support/user_actions.h"

namespace rowvane {
namespace {

constexpr Color green = 0x00FF00;

// Sets the background of edit fields to green.
LResult parentProcedure(WindowHandle window, unsigned message, WParam wParam, LParam lParam) {
    if (message != WM_CTLCOLOREDIT) return defaultWindowProcedure(window, message, wParam, lParam);
    reinterpret_cast<ControlColors*>(wParam)->background = green;
    return 1;
}

class StandardControlsTest : public testing::Test {
 protected:
    StandardControlsTest() {
        registerWindowClass({u"ControlParent", 0, parentProcedure});
        parent =
            createWindow({.className = u"ControlParent", .style = WS_VISIBLE, .width = 200, .height = 100});
    }
    ~StandardControlsTest() override { destroyWindow(parent); }

    WindowHandle make(std::u16string_view name, std::u16string_view text, std::uint32_t style) const {
        WindowHandle window = createWindow({.className = name,
                                            .text = text,
                                            .style = style | WS_CHILD | WS_VISIBLE,
                                            .width = 100,
                                            .height = 40,
                                            .parent = parent});
        bringToTop(window);
        return window;
    }
    // Returns the number of pixels of a window that have this color.
    static long count(WindowHandle window, Color color) {
        dispatchMessages();
        Image image = windowImage(window);
        return std::count(image.pixels.begin(), image.pixels.end(), pixelOf(color));
    }

    WindowHandle parent;
};

TEST_F(StandardControlsTest, ShowTheirTextAndState) {
    WindowHandle box = make(u"BUTTON", u"", BS_AUTOCHECKBOX);
    long unmarked = count(box, GetSysColor(COLOR_WINDOW));
    click(box, {5, 20});
    EXPECT_EQ(sendMessage(box, BM_GETCHECK), 1);
    EXPECT_LT(count(box, GetSysColor(COLOR_WINDOW)), unmarked);

    WindowHandle label = make(u"STATIC", u"", 0);
    EXPECT_EQ(count(label, GetSysColor(COLOR_BTNFACE)), 4000);
    setWindowText(label, u"text");
    EXPECT_LT(count(label, GetSysColor(COLOR_BTNFACE)), 3990);

    WindowHandle list = make(u"LISTBOX", u"", 0);
    sendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LParam>(u"one"));
    EXPECT_EQ(count(list, GetSysColor(COLOR_HIGHLIGHT)), 0);
    click(list, {5, 5});
    EXPECT_EQ(sendMessage(list, LB_GETCURSEL), 0);
    EXPECT_GT(count(list, GetSysColor(COLOR_HIGHLIGHT)), 0);
}

TEST_F(StandardControlsTest, ListsAlignTheirEntriesInReadingDirection) {
    for (const std::uint32_t exStyle : {0u, unsigned(WS_EX_RTLREADING)}) {
        const WindowHandle list = createWindow({.className = u"LISTBOX",
                                                .style = WS_CHILD | WS_VISIBLE,
                                                .exStyle = exStyle,
                                                .width = 100,
                                                .height = 40,
                                                .parent = parent});
        sendMessage(list, LB_ADDSTRING, 0, reinterpret_cast<LParam>(u"one"));
        dispatchMessages();
        const Image image = windowImage(list);
        const auto background = pixelOf(GetSysColor(COLOR_WINDOW));
        const auto first =
            std::ranges::find_if(image.pixels, [&](auto pixel) { return pixel != background; });
        ASSERT_NE(first, image.pixels.end());
        EXPECT_EQ((first - image.pixels.begin()) % image.width > 50, exStyle != 0);
    }
}

TEST_F(StandardControlsTest, EditFieldsUseTheColorsOfTheirParent) {
    WindowHandle edit = make(u"edit", u"some text", 0);
    EXPECT_GT(count(edit, green), 2000);
    sendMessage(edit, EM_SETSEL, 0, -1);
    EXPECT_EQ(count(edit, GetSysColor(COLOR_HIGHLIGHT)), 0);  // only with the focus
    setFocus(edit);
    EXPECT_GT(count(edit, GetSysColor(COLOR_HIGHLIGHT)), 100);
    enableWindow(edit, false);
    EXPECT_EQ(count(edit, green), 0);
}

TEST_F(StandardControlsTest, ListsFindAndKeepTheirItems) {
    WindowHandle list = make(u"LISTBOX", u"", LBS_SORT);
    auto send = [&](unsigned message, int index, const char16_t* text = nullptr) {
        return sendMessage(list, message, static_cast<WParam>(index), reinterpret_cast<LParam>(text));
    };
    for (const char16_t* item : {u"south", u"North", u"east"}) send(LB_ADDSTRING, 0, item);
    EXPECT_EQ(send(LB_FINDSTRING, -1, u"no"), 1);
    EXPECT_EQ(send(LB_FINDSTRINGEXACT, -1, u"no"), -1);
    EXPECT_EQ(send(LB_FINDSTRING, 2, u"E"), 0);  // continues at the beginning
    send(LB_SETCURSEL, 1);
    send(LB_DELETESTRING, 0);
    EXPECT_EQ(send(LB_GETCURSEL, 0), 0);
    EXPECT_EQ(send(LB_INSERTSTRING, -1, u"any"), 2);
    EXPECT_EQ(send(LB_INSERTSTRING, 9, u"any"), -1);
    EXPECT_EQ(send(LB_GETTEXTLEN, 9), -1);
    EXPECT_EQ(send(LB_SETCURSEL, -1), -1);
}

// The user chooses an entry with the mouse from the list below the field.
TEST_F(StandardControlsTest, ChooseFromAListBelow) {
    for (std::uint32_t style : {CBS_DROPDOWNLIST, CBS_DROPDOWN}) {
        WindowHandle combo = make(u"COMBOBOX", u"", style);
        for (const char16_t* item : {u"one", u"two", u"three"})
            sendMessage(combo, CB_ADDSTRING, 0, reinterpret_cast<LParam>(item));
        click(combo, {95, 5});
        const WindowHandle list = childrenOf({}).front();
        ASSERT_EQ(parentOf(list), combo);
        click(list, {10, 20});
        EXPECT_EQ(windowText(combo), u"two");
        EXPECT_EQ(sendMessage(combo, CB_GETCURSEL), 1);
        EXPECT_FALSE(isWindow(list));
        click(combo, {20, 5});
        typeText(u"x");
        const bool takesTexts = style == CBS_DROPDOWN;
        EXPECT_EQ(windowText(combo).find(u'x') != std::u16string::npos, takesTexts);
    }
}

TEST_F(StandardControlsTest, ShowItemsInRowsOfCells) {
    WindowHandle gallery = make(u"LISTBOX", u"", 0);
    sendMessage(gallery, LB_SETCOLUMNWIDTH, 30);
    sendMessage(gallery, LB_SETITEMHEIGHT, 0, 20);
    for (int item = 0; item < 9; ++item)
        sendMessage(gallery, LB_ADDSTRING, 0, reinterpret_cast<LParam>(u"i"));
    click(gallery, {35, 25});
    EXPECT_EQ(sendMessage(gallery, LB_GETCURSEL), 4);
    typeKey(VK_DOWN);  // the selected item is scrolled into view
    EXPECT_EQ(sendMessage(gallery, LB_GETCURSEL), 7);
    click(gallery, {5, 5});
    EXPECT_EQ(sendMessage(gallery, LB_GETCURSEL), 3);
}

}  // namespace
}  // namespace rowvane
