#include "platform/window/dialogs.h"

#include "platform/window/input.h"
#include "platform/window/user_interface.h"
#include "platform/window/window_messages.h"
#include "tests/support/user_actions.h"

namespace rowvane {
namespace {

// The procedure of the print dialog.
LResult printProcedure(WindowHandle dialog, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_INITDIALOG) {
        setWindowProperty(dialog, u"state", static_cast<std::uintptr_t>(lParam));
        setWindowText(childWithId(dialog, 3111), u"1");
        checkRadioButton(dialog, 3112, 3114, 3112);
        for (const char16_t* item : {u"All", u"Even"}) {
            sendMessage(childWithId(dialog, 3116), CB_ADDSTRING, 0, reinterpret_cast<LParam>(item));
        }
        enableWindow(childWithId(dialog, 3113), false);
        return 1;
    }
    if (message != WM_COMMAND) return 0;
    auto copies = reinterpret_cast<std::optional<std::uint32_t>*>(windowProperty(dialog, u"state"));
    if (lowWord(wParam) == 3115 && highWord(wParam) == EN_CHANGE) checkRadioButton(dialog, 3112, 3114, 3114);
    if (lowWord(wParam) == 1) {
        *copies = dialogNumber(dialog, 3111);
        endDialog(dialog, 5);
    }
    if (lowWord(wParam) == 2) endDialog(dialog, 0);
    return 1;
}

struct SimulatedUser : UserInterface {
    std::function<void(Dialog&)> act;
    void answerDialog(Dialog& dialog) override { act(dialog); }
};

TEST(Dialogs, AreCanceledWithoutAUserInterface) {
    forgetShown();
    std::optional<std::uint32_t> copies;
    EXPECT_EQ(shrDialogBoxParam(3502, {}, printProcedure, &copies), 0);
    EXPECT_EQ(shrDialogBoxParam(1, {}, printProcedure, &copies), -1);
    ASSERT_EQ(shownToUser().size(), 1u);
    EXPECT_EQ(shownToUser()[0].caption, u"Print");
    EXPECT_TRUE(childrenOf({}).empty());
}

TEST(Dialogs, CanBeFilledInByTheUser) {
    SimulatedUser user;
    UserInterfaceScope here(user);
    user.act = [](Dialog& dialog) {
        EXPECT_EQ(dialog.state(3112), 1);
        EXPECT_FALSE(press(dialog, 3113));  // disabled
        EXPECT_TRUE(type(dialog, 3115, u"2-4"));
        EXPECT_EQ(dialog.state(3112), 0);
        EXPECT_EQ(dialog.state(3114), 1);
        press(dialog, 3112);
        EXPECT_EQ(dialog.state(3114), 0);
        press(dialog, 3119);
        EXPECT_EQ(dialog.state(3119), 1);
        EXPECT_EQ(dialog.items(3116), (std::vector<std::u16string>{u"All", u"Even"}));
        EXPECT_TRUE(choose(dialog, 3116, u"Even"));
        EXPECT_EQ(dialog.chosen(3116), 1);
        EXPECT_EQ(dialog.text(3116), u"Even");
        type(dialog, 3111, u" 12 ");
        press(dialog, 1);
        EXPECT_FALSE(dialog.isOpen());
        EXPECT_FALSE(press(dialog, 2));
    };
    std::optional<std::uint32_t> copies;
    EXPECT_EQ(shrDialogBoxParam(3502, {}, printProcedure, &copies), 5);
    EXPECT_EQ(copies, 12u);
    for (const char16_t* text : {u"", u"-1", u"2x", u"4294967296"}) {
        user.act = [&](Dialog& dialog) {
            type(dialog, 3111, text);
            press(dialog, 1);
        };
        shrDialogBoxParam(3502, {}, printProcedure, &copies);
        EXPECT_FALSE(copies);
    }
}

TEST(Dialogs, AreDestroyedWithTheirOwnerWindow) {
    WindowHandle owner = createWindow({.className = u"STATIC", .style = WS_VISIBLE});
    SimulatedUser user;
    UserInterfaceScope here(user);
    user.act = [&](Dialog& dialog) {
        EXPECT_FALSE(isWindowEnabled(owner));
        destroyWindow(owner);
        EXPECT_FALSE(dialog.isOpen());
        EXPECT_FALSE(type(dialog, 3111, u"1"));
    };
    std::optional<std::uint32_t> copies;
    EXPECT_EQ(shrDialogBoxParam(3502, owner, printProcedure, &copies), 0);
}

TEST(Dialogs, KeysMoveTheFocusAndPressTheDefaultButton) {
    std::optional<std::uint32_t> copies;
    WindowHandle dialog = createDialog(3502, {}, printProcedure, &copies);
    EXPECT_EQ(windowId(focusWindow()), 3111);
    auto press = [&](int key) {
        Message message{focusWindow(), WM_KEYDOWN, static_cast<WParam>(key)};
        EXPECT_TRUE(isDialogMessage(dialog, message));
    };
    press(VK_TAB);
    EXPECT_EQ(windowId(focusWindow()), 3112);
    setKeyDown(VK_SHIFT, true);
    press(VK_TAB);
    press(VK_TAB);
    setKeyDown(VK_SHIFT, false);
    EXPECT_EQ(windowId(focusWindow()), 3120);  // continues at the other end
    press(VK_RETURN);
    EXPECT_EQ(copies, 1u);
    destroyWindow(dialog);
    EXPECT_FALSE(isDialogMessage(dialog, {dialog, WM_KEYDOWN}));
}

TEST(Dialogs, MultilineFieldsAcceptEnterOnlyWithCtrl) {
    constexpr int filterDialog = 7, expression = 103;
    static int command;
    command = 0;
    const auto procedure = [](WindowHandle, unsigned message, WParam wParam, LParam) -> LResult {
        if (message == WM_COMMAND && highWord(wParam) == 0) command = lowWord(wParam);
        return 0;
    };
    WindowHandle dialog = createDialog(filterDialog, {}, procedure, nullptr);
    WindowHandle text = childWithId(dialog, expression);
    const auto press = [&](int key) {
        isDialogMessage(dialog, {text, WM_KEYDOWN, static_cast<WParam>(key)});
    };
    setFocus(text);
    setKeyDown(VK_CONTROL, true);
    press(VK_RETURN);
    setKeyDown(VK_CONTROL, false);
    EXPECT_EQ(command, 0);
    press(VK_RETURN);
    EXPECT_EQ(command, 1);
    press(VK_ESCAPE);
    EXPECT_EQ(command, 2);
    press(VK_TAB);
    EXPECT_NE(focusWindow(), text);
    destroyWindow(dialog);
}

TEST(Dialogs, AComboBoxDropsItsItemsDown) {
    std::optional<std::uint32_t> copies;
    WindowHandle dialog = createDialog(3502, {}, printProcedure, &copies);
    WindowHandle combo = childWithId(dialog, 3116);
    click(combo, {5, 5});
    ASSERT_EQ(childrenOf({}).size(), 2u);
    WindowHandle items = childrenOf({})[0];
    EXPECT_EQ(parentOf(items), combo);
    click(items, {5, clientSize(items).height - 1});
    EXPECT_EQ(windowText(combo), u"Even");
    EXPECT_FALSE(isWindow(items));
    click(combo, {5, 5});
    EXPECT_TRUE(isDialogMessage(dialog, {combo, WM_KEYDOWN, VK_ESCAPE}));
    EXPECT_TRUE(isWindow(dialog));  // only the list is closed
    EXPECT_EQ(childrenOf({}).size(), 1u);
    click(combo, {5, 5});
    setFocus(childWithId(dialog, 3111));
    EXPECT_EQ(childrenOf({}).size(), 1u);
    destroyWindow(dialog);
}

TEST(UserInterface, ReturnsSafeAnswersWithoutAUser) {
    forgetShown();
    EXPECT_EQ(showMessageBox({.text = u"Saved."}), BoxAnswer::Ok);
    EXPECT_EQ(showMessageBox({.text = u"Overwrite?", .style = MessageBox::yesNo | MessageBox::question}),
              BoxAnswer::No);
    EXPECT_FALSE(shrGetSaveFileName({.title = u"Save"}));
    PrintRequest request{.copies = 3};
    EXPECT_FALSE(shrPrintDialog({}, request));
    EXPECT_EQ(request.copies, 3);
    ASSERT_EQ(shownToUser().size(), 4u);
    EXPECT_EQ(shownToUser()[1].text, u"Overwrite?");
}

TEST(UserInterface, ACanceledPrintDialogChangesNothing) {
    struct CancelingUser : UserInterface {
        bool setUpPrint(PrintRequest& request) override {
            request.copies = 9;
            return false;
        }
    } user;
    UserInterfaceScope here(user);
    PrintRequest request;
    EXPECT_FALSE(shrPrintDialog({}, request));
    EXPECT_EQ(request.copies, 1);
}

}  // namespace
}  // namespace rowvane
