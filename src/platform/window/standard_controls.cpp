#include "platform/window/standard_controls.h"

#include <algorithm>
#include <string>
#include <utility>

#include "platform/draw/text_layout.h"
#include "platform/text/text.h"
#include "platform/window/button_glyphs.h"
#include "platform/window/control_look.h"
#include "platform/window/edit_control.h"
#include "platform/window/input.h"
#include "platform/window/masked_edit.h"
#include "platform/window/scroll_bar.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"
#include "platform/window/window_state.h"

namespace rowvane {

namespace {

class StaticControl final : public Control {
 public:
    using Control::Control;

    LResult handle(unsigned message, WParam wParam, LParam lParam) override {
        // Clicks go through to what lies below.
        if (message == WM_NCHITTEST) return HTTRANSPARENT;
        return Control::handle(message, wParam, lParam);
    }

 protected:
    void paint(Canvas& canvas) override {
        ControlColors colors{GetSysColor(COLOR_WINDOWTEXT), GetSysColor(COLOR_BTNFACE)};
        if (!askColors(window(), WM_CTLCOLORSTATIC, colors)) return;
        Size size = clientSize(window());
        Rect area{0, 0, size.width, size.height};
        std::uint32_t kind = windowStyle(window()) & 15;
        if (kind == SS_BLACKRECT) return canvas.fillRect(area, {.color = 0});
        if (colors.background) canvas.fillRect(area, {.color = *colors.background});
        if (kind == SS_BLACKFRAME) return canvas.frameRect(area, {.color = 0});
        // The alignments 0 to 2 are those of texts.
        shrDrawText(canvas, {.font = &font(), .color = colors.text}, windowText(window()), area,
                    (kind & 3) | DT_WORDBREAK | DT_EXPANDTABS);
    }
};

class ButtonControl final : public Control {
 public:
    using Control::Control;

    LResult handle(unsigned message, WParam wParam, LParam lParam) override {
        switch (message) {
            case BM_GETCHECK:
                return state_;
            case BM_SETCHECK:
                setState(static_cast<int>(wParam));
                return 0;
            case BM_CLICK:
                click();
                return 0;
            case WM_LBUTTONDOWN:
            case WM_LBUTTONDBLCLK:
                setFocus(window());
                if (alive()) setCapture(window());
                press(true);
                return 0;
            case WM_MOUSEMOVE:
                press(captureWindow() == window() && isInside(lParam));
                return 0;
            case WM_CAPTURECHANGED:
                press(false);
                return 0;
            case WM_LBUTTONUP:
                if (captureWindow() != window()) return 0;
                releaseCapture();
                if (alive() && isInside(lParam)) click();
                return 0;
            case WM_KEYDOWN:
                if (wParam == VK_SPACE) click();
                return 0;
            case WM_SETFOCUS:
            case WM_KILLFOCUS:
            case WM_ENABLE:
                invalidateWindow(window(), Erase::No);
                return 0;
            case WM_NCHITTEST:
                return kind() == BS_GROUPBOX ? HTTRANSPARENT : HTCLIENT;
            default:
                return Control::handle(message, wParam, lParam);
        }
    }

 protected:
    void paint(Canvas& canvas) override {
        Size size = clientSize(window());
        Rect area{0, 0, size.width, size.height};
        TextStyle style{.font = &font(),
                        .color = GetSysColor(isWindowEnabled(window()) ? COLOR_BTNTEXT : COLOR_GRAYTEXT)};
        std::u16string text = windowText(window());
        int lineHeight = font().metrics().height;
        if (kind() == BS_PUSHBUTTON || kind() == BS_DEFPUSHBUTTON) {
            canvas.fillRect(area, {.color = GetSysColor(COLOR_BTNFACE)});
            drawButton(canvas, area,
                       !isWindowEnabled(window())   ? ButtonLook::Disabled
                       : isPressed_                 ? ButtonLook::Pressed
                       : kind() == BS_DEFPUSHBUTTON ? ButtonLook::Default
                                                    : ButtonLook::Usual);
            if (focusWindow() == window()) canvas.drawFocusRect({4, 4, size.width - 4, size.height - 4});
            shrDrawText(canvas, style, text, area, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
            return;
        }
        canvas.fillRect(area, {.color = GetSysColor(COLOR_BTNFACE)});
        if (kind() == BS_GROUPBOX) {
            canvas.frameRect({0, lineHeight / 2, size.width, size.height},
                             {.color = GetSysColor(COLOR_BTNSHADOW)});
            int width = measureText(style, text, 0, DT_SINGLELINE).width;
            Rect title{8, 0, 12 + width, lineHeight};
            canvas.fillRect(title, {.color = GetSysColor(COLOR_BTNFACE)});
            title.left += 2;
            shrDrawText(canvas, style, text, title, DT_SINGLELINE);
            return;
        }
        constexpr int glyph = shrGetButtonGlyphSize();
        shrDrawButtonGlyph(canvas, {0, std::max((size.height - glyph) / 2, 0)},
                           kind() == BS_AUTORADIOBUTTON ? ButtonGlyph::RadioButton : ButtonGlyph::CheckBox,
                           state_ == 0   ? GlyphState::Off
                           : state_ == 1 ? GlyphState::On
                                         : GlyphState::Third,
                           GlyphLook::Sunken);
        area.left = glyph + 5;
        shrDrawText(canvas, style, text, area, DT_VCENTER | DT_SINGLELINE);
    }

 private:
    std::uint32_t kind() const { return windowStyle(window()) & 15; }

    void setState(int state) {
        state_ = state;
        invalidateWindow(window(), Erase::No);
    }

    void press(bool isPressed) {
        if (isPressed != std::exchange(isPressed_, isPressed)) invalidateWindow(window(), Erase::No);
    }

    bool isInside(LParam place) const {
        const Size size = clientSize(window());
        return Rect{0, 0, size.width, size.height}.contains(
            {lowWord(static_cast<std::uintptr_t>(place)), highWord(static_cast<std::uintptr_t>(place))});
    }

    void click() {
        if (!isWindowEnabled(window())) return;
        if (kind() == BS_AUTOCHECKBOX) setState(!state_);
        if (kind() == BS_AUTORADIOBUTTON) chooseInGroup();
        notify(BN_CLICKED);
    }

    // The radio buttons between two controls that begin a group put each other out.
    void chooseInGroup() {
        std::vector<WindowHandle> all = siblingsOf(*findWindow(window()));
        auto beginsGroup = [](WindowHandle child) { return (windowStyle(child) & WS_GROUP) != 0; };
        auto self = std::find(all.begin(), all.end(), window());
        auto first = self;
        while (first != all.begin() && !beginsGroup(*first)) --first;
        auto end = std::find_if(self + 1, all.end(), beginsGroup);
        for (auto other = first; other != end; ++other) {
            bool radio = equalCaseBlind(classNameOf(*other), u"BUTTON") &&
                         (windowStyle(*other) & 15) == BS_AUTORADIOBUTTON;
            if (radio) sendMessage(*other, BM_SETCHECK, *other == window());
        }
    }

    int state_ = 0;
    bool isPressed_ = false;
};

enum class ListRequest : std::uint8_t {
    Add,
    Insert,
    Delete,
    Reset,
    Count,
    Choose,
    Chosen,
    Text,
    TextLength,
    Find,
    FindExact,
    Data,
    SetData,
};

// List boxes and combo boxes do the same under different numbers.
struct ListMessage {
    ListRequest request;
    unsigned inListBox;
    unsigned inComboBox;
};
constexpr ListMessage listMessages[] = {
    {ListRequest::Add, LB_ADDSTRING, CB_ADDSTRING},
    {ListRequest::Insert, LB_INSERTSTRING, CB_INSERTSTRING},
    {ListRequest::Delete, LB_DELETESTRING, CB_DELETESTRING},
    {ListRequest::Reset, LB_RESETCONTENT, CB_RESETCONTENT},
    {ListRequest::Count, LB_GETCOUNT, CB_GETCOUNT},
    {ListRequest::Choose, LB_SETCURSEL, CB_SETCURSEL},
    {ListRequest::Chosen, LB_GETCURSEL, CB_GETCURSEL},
    {ListRequest::Text, LB_GETTEXT, CB_GETLBTEXT},
    {ListRequest::TextLength, LB_GETTEXTLEN, CB_GETLBTEXTLEN},
    {ListRequest::Find, LB_FINDSTRING, CB_FINDSTRING},
    {ListRequest::FindExact, LB_FINDSTRINGEXACT, CB_FINDSTRINGEXACT},
    {ListRequest::Data, LB_GETITEMDATA, CB_GETITEMDATA},
    {ListRequest::SetData, LB_SETITEMDATA, CB_SETITEMDATA},
};

class ListControl : public Control {
    static constexpr std::uintptr_t followTimer = 2;
    static constexpr std::uint32_t followInterval = 100;
    static constexpr int wheelNotch = 120, linesPerNotch = 3;

 public:
    enum class Kind : std::uint8_t { ListBox, ComboBox };

    ListControl(WindowHandle window, Kind kind) : Control(window), kind_(kind) {}

    LResult handle(unsigned message, WParam wParam, LParam lParam) override {
        for (const ListMessage& entry : listMessages) {
            if (message != (kind_ == Kind::ListBox ? entry.inListBox : entry.inComboBox)) continue;
            invalidateWindow(window(), Erase::No);
            return answer(entry.request, wParam, lParam);
        }
        switch (message) {
            case LB_SETTOPINDEX:
                scroll(SB_THUMBPOSITION, static_cast<int>(wParam));
                return 0;
            case LB_GETITEMHEIGHT:
                return lineHeight();
            case WM_MOUSEWHEEL:
                scroll(SB_THUMBPOSITION, top_ - highWord(wParam) * linesPerNotch / wheelNotch);
                return 0;
            case WM_LBUTTONDOWN:
            case WM_LBUTTONDBLCLK:
                if (isPopup()) {
                    setCapture(window());
                    setTimer(window(), followTimer, followInterval);
                    follow(lParam);
                    return 0;
                }
                setFocus(window());
                if (!alive()) return 0;
                if (kind_ == Kind::ComboBox) {
                    if (!destroyWindow(dropDown_)) openDropDown();
                    return 0;
                }
                pick(top_ + highWord(static_cast<std::uintptr_t>(lParam)) / lineHeight(),
                     message == WM_LBUTTONDBLCLK);
                return 0;
            case WM_COMMAND: {  // from the list that hangs below a combo box
                LResult item = sendMessage(dropDown_, LB_GETCURSEL);
                destroyWindow(dropDown_);
                pick(static_cast<int>(item), false);
                return 0;
            }
            case WM_MOUSEMOVE:
                if (captureWindow() == window()) follow(lParam);
                return 0;
            case WM_TIMER: {
                const Point at = screenToClient(window(), mousePosition());
                follow(static_cast<LParam>(packWords(at.x, at.y)));
                return 0;
            }
            case WM_LBUTTONUP:
                if (captureWindow() != window()) return 0;
                releaseCapture();
                notify(LBN_SELCHANGE);
                return 0;
            case WM_CAPTURECHANGED:
                killTimer(window(), followTimer);
                return 0;
            case WM_KEYDOWN:
                if (wParam == VK_UP) pick(std::max(chosen_ - 1, 0), false);
                if (wParam == VK_DOWN) pick(chosen_ + 1, false);
                return 0;
            case WM_GETDLGCODE:
                return DLGC_WANTARROWS;
            case WM_VSCROLL:
                scroll(lowWord(wParam), highWord(wParam));
                return 0;
            case WM_KILLFOCUS:
                if (WindowHandle(wParam) != dropDown_) destroyWindow(dropDown_);
                [[fallthrough]];
            case WM_SETFOCUS:
            case WM_ENABLE:
                invalidateWindow(window(), Erase::No);
                return 0;
            default:
                return Control::handle(message, wParam, lParam);
        }
    }

 protected:
    void paint(Canvas& canvas) override {
        ControlColors colors{GetSysColor(isWindowEnabled(window()) ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT),
                             GetSysColor(COLOR_WINDOW)};
        if (!askColors(window(), WM_CTLCOLORLISTBOX, colors)) return;
        Size size = clientSize(window());
        if (colors.background)
            canvas.fillRect({0, 0, size.width, size.height}, {.color = *colors.background});
        if (kind_ == Kind::ComboBox) {
            drawField(canvas, {0, 0, size.width, closedHeight()}, GetSysColor(COLOR_WINDOW));
            Rect place{3, 2, size.width - scrollBarBreadth, closedHeight()};
            shrDrawText(canvas, {.font = &font(), .color = colors.text}, windowText(window()), place,
                        DT_SINGLELINE | DT_NOPREFIX);
            Rect button{size.width - scrollBarBreadth, 1, size.width - 1, closedHeight() - 1};
            drawArrow(canvas, button, Arrow::Down, colors.text);
            return;
        }
        if (windowStyle(window()) & WS_VSCROLL) setScrollInfo(window(), SB_VERT, view(), EmptyBar::Keep);
        int y = 0;
        for (auto at = static_cast<std::size_t>(top_); at < items_.size() && y < size.height; ++at) {
            Rect place{0, y, size.width, y + lineHeight()};
            bool marked = static_cast<int>(at) == chosen_;
            if (marked) canvas.fillRect(place, {.color = GetSysColor(COLOR_HIGHLIGHT)});
            Color color = marked ? GetSysColor(COLOR_HIGHLIGHTTEXT) : colors.text;
            place.left += 2;
            shrDrawText(canvas, {.font = &font(), .color = color}, items_[at].text, place,
                        DT_SINGLELINE | DT_NOPREFIX);
            y += lineHeight();
        }
    }

 private:
    int lineHeight() const { return font().metrics().height; }
    int closedHeight() const { return lineHeight() + 6; }

    bool isPopup() const { return kind_ == Kind::ListBox && (windowStyle(window()) & WS_POPUP) != 0; }

    // A list that hangs below a field goes along with the pressed mouse, and on when that is held outside.
    // What is marked when it is let go is chosen.
    void follow(LParam place) {
        const int y = highWord(static_cast<std::uintptr_t>(place)), height = clientSize(window()).height;
        const int item = y < 0 ? top_ - 1 : std::min(y, height) / lineHeight() + top_;
        mark(std::clamp(item, 0, std::max(static_cast<int>(items_.size()) - 1, 0)));
    }

    // So that it can be seen.
    void mark(int item) {
        answer(ListRequest::Choose, static_cast<WParam>(item), 0);
        invalidateWindow(window(), Erase::No);
    }

    // What a user chooses, and tells the parent.
    void pick(int item, bool twice) {
        if (item < 0 || item >= static_cast<int>(items_.size())) return;
        answer(ListRequest::Choose, static_cast<WParam>(item), 0);
        invalidateWindow(window(), Erase::No);
        if (kind_ == Kind::ListBox && !(windowStyle(window()) & LBS_NOTIFY)) return;
        // Both kinds of list have the same numbers for this.
        static_assert(LBN_SELCHANGE == CBN_SELCHANGE);
        notify(twice ? LBN_DBLCLK : LBN_SELCHANGE);
    }

    void openDropDown() {
        constexpr int mostLines = 8;
        int lines = std::clamp(static_cast<int>(items_.size()), 1, mostLines);
        std::uint32_t scrolls = static_cast<int>(items_.size()) > mostLines ? WS_VSCROLL : 0;
        dropDown_ = createWindow({.className = u"LISTBOX",
                                  .style = WS_POPUP | WS_BORDER | LBS_NOTIFY | scrolls,
                                  .parent = window()});
        Point corner = clientToScreen(window(), {});
        Size size{clientSize(window()).width, lines * lineHeight() + 2};
        placeBeside(dropDown_, {corner.x, corner.y, corner.x + size.width, corner.y + closedHeight()}, size);
        sendMessage(dropDown_, WM_SETFONT, reinterpret_cast<WParam>(&font()));
        for (const Item& item : items_) {
            sendMessage(dropDown_, LB_ADDSTRING, 0, reinterpret_cast<LParam>(item.text.c_str()));
        }
        sendMessage(dropDown_, LB_SETCURSEL, static_cast<WParam>(chosen_));
        showWindow(dropDown_, true);
    }

    ScrollInfo view() const {
        int shown = std::max(clientSize(window()).height / lineHeight(), 1);
        return {0, std::max(static_cast<int>(items_.size()) - 1, 0), shown, top_};
    }

    void scroll(int code, int thumb) {
        top_ = view().after(code, thumb);
        invalidateWindow(window(), Erase::No);
    }

    struct Item {
        std::u16string text;
        LParam data = 0;
    };

    LResult answer(ListRequest request, WParam wParam, LParam lParam) {
        auto text = reinterpret_cast<const char16_t*>(lParam);
        auto index = static_cast<std::int32_t>(wParam);
        bool known = index >= 0 && static_cast<std::size_t>(index) < items_.size();
        Item* item = known ? &items_[static_cast<std::size_t>(index)] : nullptr;
        switch (request) {
            case ListRequest::Add:
                return insert(isSorted() ? sortedPlace(text ? text : u"") : items_.size(), text);
            case ListRequest::Insert:
                if (index >= 0 && static_cast<std::size_t>(index) > items_.size()) return -1;
                return insert(index < 0 ? items_.size() : static_cast<std::size_t>(index), text);
            case ListRequest::Delete:
                if (!known) return -1;
                items_.erase(items_.begin() + index);
                if (chosen_ == index) chosen_ = -1;
                if (chosen_ > index) --chosen_;
                return static_cast<LResult>(items_.size());
            case ListRequest::Reset:
                items_.clear();
                chosen_ = -1;
                return 0;
            case ListRequest::Count:
                return static_cast<LResult>(items_.size());
            case ListRequest::Choose:
                chosen_ = known ? index : -1;
                if (known && kind_ == Kind::ListBox) top_ = std::clamp(top_, index + 1 - view().page, index);
                if (kind_ == Kind::ComboBox) setWindowText(window(), known ? item->text : std::u16string());
                return chosen_;
            case ListRequest::Chosen:
                return chosen_;
            case ListRequest::TextLength:
                return known ? static_cast<LResult>(item->text.size()) : -1;
            case ListRequest::Text: {
                auto target = reinterpret_cast<char16_t*>(lParam);
                if (!known || !target) return -1;
                target[item->text.copy(target, item->text.size())] = u'\0';
                return static_cast<LResult>(item->text.size());
            }
            case ListRequest::Find:
            case ListRequest::FindExact:
                return text ? find(text, index, request == ListRequest::FindExact) : -1;
            case ListRequest::Data:
                return known ? item->data : -1;
            case ListRequest::SetData:
                if (!known) return -1;
                item->data = lParam;
                return 0;
        }
        return 0;
    }

    bool isSorted() const {
        return (windowStyle(window()) & (kind_ == Kind::ListBox ? LBS_SORT : CBS_SORT)) != 0;
    }

    LResult insert(std::size_t place, const char16_t* text) {
        items_.insert(items_.begin() + static_cast<std::ptrdiff_t>(place), {text ? text : u"", 0});
        if (chosen_ >= static_cast<int>(place)) ++chosen_;
        return static_cast<LResult>(place);
    }

    std::size_t sortedPlace(std::u16string_view text) const {
        auto comesFirst = [](std::u16string_view a, const Item& b) {
            return compareUserOrder(a, b.text) < 0;
        };
        auto place = std::upper_bound(items_.begin(), items_.end(), text, comesFirst);
        return static_cast<std::size_t>(place - items_.begin());
    }

    // From the item after this one, round to it.
    LResult find(std::u16string_view text, int after, bool exact) const {
        std::size_t count = items_.size();
        auto start = static_cast<std::size_t>(std::max(after, -1) + 1);
        for (std::size_t step = 0; step < count; ++step) {
            std::size_t at = (start + step) % count;
            const std::u16string& item = items_[at].text;
            bool found = exact ? equalCaseBlind(item, text) : startsWithCaseBlind(item, text);
            if (found) return static_cast<LResult>(at);
        }
        return -1;
    }

    Kind kind_;
    std::vector<Item> items_;
    int chosen_ = -1;
    int top_ = 0;            // the first item that is seen
    WindowHandle dropDown_;  // while a combo box shows its items
};

template <typename Type>
std::unique_ptr<Control> make(WindowHandle window) {
    return std::make_unique<Type>(window);
}

template <ListControl::Kind kind>
std::unique_ptr<Control> makeList(WindowHandle window) {
    return std::make_unique<ListControl>(window, kind);
}

}  // namespace

std::vector<WindowClass> standardWindowClasses() {
    auto standard = [](const char16_t* name, auto makeControl) {
        return WindowClass{name, CS_DBLCLKS, nullptr, makeControl, COLOR_BTNFACE};
    };
    return {
        standard(u"edit", make<EditControl>),
        standard(u"QFEDIT105", make<MaskedEdit>),
        standard(u"STATIC", make<StaticControl>),
        standard(u"BUTTON", make<ButtonControl>),
        standard(u"LISTBOX", makeList<ListControl::Kind::ListBox>),
        standard(u"COMBOBOX", makeList<ListControl::Kind::ComboBox>),
        standard(u"dialog", makeDialogWindow),
        standard(u"SCROLLBAR", makeScrollBar),
    };
}

}  // namespace rowvane
