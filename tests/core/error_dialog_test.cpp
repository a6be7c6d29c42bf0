#include "core/error_dialog.h"

#include <gtest/gtest.h>

#include "core/instance.h"
#include "platform/host_vm.h"
#include "platform/window/dialogs.h"
#include "platform/window/user_interface.h"
#include "tests/support/user_actions.h"

using namespace rowvane;

namespace {

constexpr int okButton = 1, scrollingText = 110, shortText = 111;

struct Reader : UserInterface {
    void answerDialog(Dialog& dialog) override {
        caption = dialog.caption();
        shown = dialog.canReach(scrollingText) ? scrollingText : shortText;
        text = dialog.text(shown);
        press(dialog, okButton);
        EXPECT_FALSE(dialog.isOpen());
    }
    std::u16string caption, text;
    int shown = 0;
};

}  // namespace

TEST(ErrorDialog, ScrollsLongTexts) {
    Reader reader;
    UserInterfaceScope here(reader);
    RVInstance instance;
    for (std::size_t length : {100, 101}) {
        const std::u16string text(length, u'x');
        rvShowErrorDialog(instance, text);
        EXPECT_EQ(reader.caption, u"Rowvane Error");
        EXPECT_EQ(reader.text, text);
        EXPECT_EQ(reader.shown, length > 100 ? scrollingText : shortText);
    }
    instance.messageTitle = u"Stock";
    rvShowErrorDialog(instance, u"Out of bolts");
    EXPECT_EQ(reader.caption, u"Stock");
}

TEST(ErrorDialog, LeavesErrorsToAHostThatShowsThem) {
    struct Host : HostVm {
        bool showsErrors() const override { return true; }
    } host;
    RVInstance instance;
    instance.host = &host;
    forgetShown();
    rvShowErrorDialog(instance, u"Out of bolts");
    EXPECT_TRUE(shownToUser().empty());
    EXPECT_EQ(instance.messageText, u"Out of bolts");
}
