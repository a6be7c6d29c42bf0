#include "platform/window/property_page.h"

#include "platform/window/window_messages.h"

namespace rowvane {
namespace {

// Refuses to be left while its field is empty.
LResult pageProcedure(WindowHandle page, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_INITDIALOG) {
        createWindow({.className = u"edit", .style = WS_CHILD | WS_VISIBLE, .parent = page, .id = 5});
    }
    if (message == WM_COMMAND) shrPropPageCommand(page, wParam);
    if (message == WM_NOTIFY &&
        reinterpret_cast<const PageNotice*>(lParam)->kind == PageNotice::Kind::Apply) {
        if (windowText(childWithId(page, 5)).empty()) {
            refuseNotice(page);
        } else {
            ++*static_cast<int*>(shrPropPageGet(page));
            setPageChanged(page, false);
        }
    }
    return 0;
}

TEST(PropertyPage, KeepsItsChangesUntilTheyAreApplied) {
    WindowHandle sheet = createWindow({.className = u"dialog", .style = WS_VISIBLE});
    int applied = 0;
    WindowHandle page = openPropertyPage(sheet, {0, 0, 100, 100}, pageProcedure, &applied);
    EXPECT_FALSE(notifyPage(page, PageNotice::Kind::Apply));
    EXPECT_FALSE(shrPropPageIsChanged(page));
    sendMessage(childWithId(page, 5), WM_CHAR, u'x');
    EXPECT_TRUE(shrPropPageIsChanged(page));
    EXPECT_TRUE(notifyPage(page, PageNotice::Kind::Apply));
    EXPECT_FALSE(shrPropPageIsChanged(page));
    EXPECT_EQ(applied, 1);
    destroyWindow(sheet);
}

}  // namespace
}  // namespace rowvane
