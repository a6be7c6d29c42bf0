/*
 * Runs a dialog that shows one of several pages at a time and creates a page when it is first
 * needed. The PropertySheet object lives on the stack of shrPropertySheet; its address travels
 * through the dialog parameter into a window property, where the procedure and shownPage find it.
 * Commands from the tabs and buttons lead to turnTo, apply or endDialog. Before the sheet turns or
 * applies, the visible page gets KillActive and can refuse.
 */
#include "platform/window/property_sheet.h"

#include <utility>

#include "platform/window/property_page.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

constexpr int templateNumber = 3600;
constexpr std::u16string_view sheetProperty = u"sheet";

class PropertySheet {
 public:
    PropertySheet(std::u16string caption, std::vector<SheetPage> pages, int start)
        : caption_(std::move(caption)), pages_(std::move(pages)), windows_(pages_.size()), start_(start) {}

    static LResult procedure(WindowHandle dialog, unsigned message, WParam wParam, LParam lParam);
    WindowHandle shown() const {
        return shown_ < 0 ? WindowHandle() : windows_[static_cast<std::size_t>(shown_)];
    }

 private:
    void begin(WindowHandle dialog);
    void show(int page);
    void turnTo(int page);
    bool apply();
    void command(int id);

    std::u16string caption_;
    std::vector<SheetPage> pages_;
    // Parallel to pages_: an entry stays null until its page is first shown. The size never
    // changes, so show can hold a reference to an entry while it opens the page.
    std::vector<WindowHandle> windows_;
    // shown_ is an index into pages_ and windows_, or -1 before the first call of show.
    int start_, shown_ = -1;
    WindowHandle dialog_;
};

void PropertySheet::begin(WindowHandle dialog) {
    dialog_ = dialog;
    setWindowText(dialog, caption_);
    const WindowHandle tabs = childWithId(dialog, SheetTabs);
    for (const SheetPage& page : pages_)
        sendMessage(tabs, LB_ADDSTRING, 0, reinterpret_cast<LParam>(page.title.c_str()));
    show(start_);
}

void PropertySheet::show(int number) {
    showWindow(shown(), false);
    shown_ = number;
    const WindowHandle tabs = childWithId(dialog_, SheetTabs);
    sendMessage(tabs, LB_SETCURSEL, static_cast<WParam>(number));
    WindowHandle& window = windows_[static_cast<std::size_t>(number)];
    // This also creates a page again if its window has been destroyed in the meantime.
    if (isWindow(window)) {
        showWindow(window, true);
    } else {
        // The page is between the tabs and the buttons.
        const auto corner = [&](int id) {
            const Rect place = windowRect(childWithId(dialog_, id));
            return std::pair(screenToClient(dialog_, {place.left, place.top}),
                             screenToClient(dialog_, {place.right, place.bottom}));
        };
        const auto [tabsFrom, tabsTo] = corner(SheetTabs);
        const SheetPage& page = pages_[static_cast<std::size_t>(number)];
        // The left margin of the tabs is kept free above the buttons, too. With tabs from (5, 5)
        // to (305, 30) and the OK button at y = 260, the page extends from (5, 30) to (305, 255).
        window =
            openPropertyPage(dialog_, {tabsFrom.x, tabsTo.y, tabsTo.x, corner(SheetOk).first.y - tabsFrom.x},
                             page.procedure, page.record, page.templateNumber);
    }
    notifyPage(shown(), PageNotice::Kind::SetActive);
}

void PropertySheet::turnTo(int page) {
    // A negative number means that the list has no selection. Selecting the visible page again
    // must not send it KillActive.
    if (page < 0 || page == shown_) return;
    if (notifyPage(shown(), PageNotice::Kind::KillActive)) return show(page);
    // The click has already moved the selection in the list, so a refusal has to move it back to
    // the page that stays visible.
    sendMessage(childWithId(dialog_, SheetTabs), LB_SETCURSEL, static_cast<WParam>(shown_));
}

// Returns false if a page refuses, and shows this page.
bool PropertySheet::apply() {
    // Only the visible page gets KillActive, whereas each page with a window gets Apply, in order,
    // up to the first refusal. Pages before the refusing one have then already applied their
    // input.
    if (!notifyPage(shown(), PageNotice::Kind::KillActive)) return false;
    for (std::size_t i = 0; i < windows_.size(); ++i) {
        // A page that was never opened has no window and gets no notice.
        if (!isWindow(windows_[i]) || notifyPage(windows_[i], PageNotice::Kind::Apply)) continue;
        if (isWindow(dialog_) && static_cast<int>(i) != shown_) show(static_cast<int>(i));
        return false;
    }
    // A page may close the dialog while it handles a notice. The result is false then, so that OK
    // doesn't end the dialog a second time.
    return isWindow(dialog_);
}

void PropertySheet::command(int id) {
    switch (id) {
        case SheetOk:
            if (apply()) endDialog(dialog_, 1);
            break;
        case SheetCancel:
            endDialog(dialog_, 0);
            break;
        case SheetApply:
            apply();
            break;
        case SheetHelp:
            notifyPage(shown(), PageNotice::Kind::Help);
            break;
        case SheetTabs:
            turnTo(static_cast<int>(sendMessage(childWithId(dialog_, SheetTabs), LB_GETCURSEL)));
            break;
        default:
            break;
    }
}

PropertySheet* sheetOf(WindowHandle dialog) {
    return reinterpret_cast<PropertySheet*>(windowProperty(dialog, sheetProperty));
}

LResult PropertySheet::procedure(WindowHandle dialog, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_INITDIALOG) {
        setWindowProperty(dialog, sheetProperty, static_cast<std::uintptr_t>(lParam));
        reinterpret_cast<PropertySheet*>(lParam)->begin(dialog);
        return 0;  // the page has already set the focus
    }
    PropertySheet* sheet = sheetOf(dialog);
    // Messages that arrive before WM_INITDIALOG find no sheet yet.
    if (!sheet) return 0;
    switch (message) {
        case WM_COMMAND:
            sheet->command(lowWord(wParam));
            return 1;
        case PSM_CHANGED:
        case PSM_UNCHANGED: {
            bool isChanged = false;
            // All pages are asked, because one page without changes says nothing about the others.
            for (WindowHandle page : sheet->windows_) isChanged |= shrPropPageIsChanged(page);
            enableWindow(childWithId(dialog, SheetApply), isChanged);
            return 1;
        }
        default:
            return 0;
    }
}

}  // namespace

bool shrPropertySheet(WindowHandle owner, const std::u16string& caption, std::vector<SheetPage> pages,
                      int start) {
    // This keeps the index in show valid, and it also rejects an empty list, for which no start
    // passes.
    if (start < 0 || start >= static_cast<int>(pages.size())) return false;
    PropertySheet sheet(caption, std::move(pages), start);
    // The dialog must end before `sheet` goes out of scope, since its property points there. OK
    // ends it with 1 and Cancel with 0.
    return shrDialogBoxParam(templateNumber, owner, PropertySheet::procedure, &sheet) > 0;
}

WindowHandle shownPage(WindowHandle dialog) {
    const PropertySheet* sheet = sheetOf(dialog);
    return sheet ? sheet->shown() : WindowHandle();
}

}  // namespace rowvane
