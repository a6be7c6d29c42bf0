/*
 * Connects the window of a property page with its GraphPage object and handles what the pages have
 * in common. WM_INITDIALOG creates the object and stores it in the window; later messages find it
 * there and go to the virtual methods of the page. Input changes the working copy, and take()
 * validates it when the user leaves the page or applies. Message boxes and callbacks can run
 * further messages, so the code checks afterwards whether the window still exists.
 */
#include "dialogs/graph/graph_page.h"

#include "core/definition/describe_write.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "platform/window/message_queue.h"
#include "platform/window/property_page.h"
#include "platform/window/update_region.h"
#include "platform/window/user_interface.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_paint.h"

namespace rowvane {

namespace {

constexpr int complaint = 1550;  // a command that the page posts to itself, with the id of the field

}  // namespace

void GraphPage::setNumber(int id, int number) const {
    setText(id, numberText(number));
}

// Resets the flag along with reading it, so an unchanged field isn't processed again at the next
// loss of focus.
bool GraphPage::takeModified(int id) const {
    const bool isModified = sendMessage(control(id), EM_GETMODIFY) != 0;
    sendMessage(control(id), EM_SETMODIFY, 0);
    return isModified;
}

void GraphPage::changed() {
    graph().dirty = true;
    // While the controls are being filled, their notices don't come from the user: the page must
    // not be marked as changed, and refill() repaints at its end anyway.
    if (isFilling_) return;
    invalidateWindow(control(shownId_), Erase::No);
    setPageChanged(page_, true);
}

void GraphPage::complain(int id) {
    // The message box takes the focus, which can make fields report again. Further complaints are
    // dropped until the first one has been shown.
    if (std::exchange(hasComplaint_, true)) return;
    postMessage(page_, WM_COMMAND, packWords(complaint, id));
}

void GraphPage::showComplaint(int id) {
    std::u16string message = formatText(stringOrNotice(text_id::EntryNotValid), {text(id)});
    if (const int more = reason(id)) message += u"\n\n" + stringOrNotice(more);
    // The message box runs a message loop in which the sheet may close. This copy keeps the
    // editing data alive until the function ends.
    const std::shared_ptr<GraphEditing> kept = editing_;
    showMessageBox({page_, message, stringOrNotice(text_id::Graph), MessageBox::exclamation});
    if (!isWindow(page_)) return;
    setFocus(control(id));
    hasComplaint_ = false;
}

void GraphPage::refill() {
    isFilling_ = true;
    fill();
    isFilling_ = false;
    invalidateWindow(control(shownId_), Erase::No);
}

// Returns false if a field is invalid; the page then remains open.
bool GraphPage::take(bool applies) {
    // The working copy must be valid even if the page is merely left, because the other pages use
    // it too.
    if (const int failed = read()) {
        complain(failed);
        return false;
    }
    if (!applies) return true;
    // If the graph no longer exists, there is nothing to copy, and the call still succeeds so that
    // the sheet can close.
    if (BGRGraph* target = editing_->target()) {
        apply(*target);
        target->dirty = true;
        // The callback may destroy the page window. The handle and the callback are therefore
        // copied first, and the page isn't touched afterwards if the window is gone.
        const WindowHandle page = page_;
        if (const auto applied = editing_->applied) applied();
        if (!isWindow(page)) return true;
    }
    setPageChanged(page_, false);
    return true;
}

std::shared_ptr<GraphPage> GraphPage::pageIn(WindowHandle window) {
    const auto* held = static_cast<const std::shared_ptr<GraphPage>*>(windowData(window));
    return held ? *held : nullptr;
}

LResult GraphPage::paintShown(WindowHandle window, unsigned message, WParam wParam, LParam lParam) {
    const std::shared_ptr<GraphPage> page = pageIn(parentOf(window));
    // The control's own procedure was replaced, so messages other than painting go to the
    // procedure of its window class.
    if (message != WM_PAINT || !page) return classProcedure(window)(window, message, wParam, lParam);
    const Painting painting(window);
    const Size size = clientSize(window);
    page->drawShown(painting.canvas(), {0, 0, size.width, size.height});
    return 0;
}

LResult GraphPage::handle(WindowHandle window, unsigned message, WParam wParam, LParam lParam, Make make) {
    if (message == WM_INITDIALOG) {
        const auto page = make(window, *reinterpret_cast<const GraphPageStart*>(lParam));
        // The window owns this heap copy of the pointer until WM_DESTROY deletes it.
        setWindowData(window, new std::shared_ptr(page));
        // Needs shownId_, which the constructor of the page class must have set by now.
        setWindowProcedure(page->control(page->shownId_), paintShown);
        page->refill();
        return 1;
    }
    // A second owner: if a nested message destroys the window, the object survives until this call
    // returns.
    const std::shared_ptr<GraphPage> page = pageIn(window);
    if (!page) return 0;
    switch (message) {
        case WM_COMMAND:
            // Tested before isFilling_, as this command comes from complain() and not from a
            // control.
            if (lowWord(wParam) == complaint)
                page->showComplaint(highWord(wParam));
            else if (!page->isFilling_)
                page->command(lowWord(wParam), static_cast<unsigned>(highWord(wParam)));
            return 1;
        case WM_HSCROLL:
        case WM_VSCROLL:
            page->scroll(windowId(WindowHandle::of(lParam)), lowWord(wParam), highWord(wParam));
            return 1;
        case WM_DRAWITEM:
            return page->drawItem(static_cast<int>(wParam), *reinterpret_cast<const ListItem*>(lParam));
        case WM_NOTIFY:
            switch (reinterpret_cast<const PageNotice*>(lParam)->kind) {
                // Another page may have changed the working copy since this page was last shown.
                case PageNotice::Kind::SetActive:
                    page->refill();
                    break;
                case PageNotice::Kind::KillActive:
                    if (!page->take(false)) refuseNotice(window);
                    break;
                case PageNotice::Kind::Apply:
                    if (!page->take(true)) refuseNotice(window);
                    break;
                case PageNotice::Kind::Help:
                    showHelp({window, {}, HelpRequest::Kind::Context, numberText(page->helpTopic())});
                    break;
            }
            return 1;
        case WM_DESTROY:
            delete static_cast<std::shared_ptr<GraphPage>*>(windowData(window));
            // Messages that arrive after this find no page and return 0.
            setWindowData(window, nullptr);
            return 0;
        default:
            return 0;
    }
}

}  // namespace rowvane
