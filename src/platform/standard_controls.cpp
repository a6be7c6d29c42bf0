#include "platform/standard_controls.h"

#include <algorithm>
#include <string>

#include "platform/edit_control.h"
#include "platform/text.h"
#include "platform/window_messages.h"
#include "platform/window_state.h"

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
};

class ButtonControl final : public Control {
 public:
    using Control::Control;

    LResult handle(unsigned message, WParam wParam, LParam lParam) override {
        switch (message) {
            case BM_GETCHECK:
                return state_;
            case BM_SETCHECK:
                state_ = static_cast<int>(wParam);
                return 0;
            case BM_CLICK:
                click();
                return 0;
            case WM_LBUTTONDOWN:
            case WM_LBUTTONDBLCLK:
                setFocus(window());
                if (alive()) setCapture(window());
                return 0;
            case WM_LBUTTONUP:
                if (captureWindow() != window()) return 0;
                releaseCapture();
                if (alive() && isInside(lowWord(static_cast<std::uintptr_t>(lParam)),
                                        highWord(static_cast<std::uintptr_t>(lParam)))) {
                    click();
                }
                return 0;
            case WM_KEYDOWN:
                if (wParam == VK_SPACE) click();
                return 0;
            default:
                return Control::handle(message, wParam, lParam);
        }
    }

 private:
    std::uint32_t kind() const { return windowStyle(window()) & 15; }

    bool isInside(int x, int y) const {
        const Window* self = findWindow(window());
        return self && x >= 0 && y >= 0 && x < self->width && y < self->height;
    }

    void click() {
        if (!isWindowEnabled(window())) return;
        if (kind() == BS_AUTOCHECKBOX) state_ = !state_;
        if (kind() == BS_AUTORADIOBUTTON) chooseInGroup();
        notify(BN_CLICKED);
    }

    // The radio buttons between two controls that begin a group put each other out.
    void chooseInGroup() {
        std::vector<WindowHandle> all = childrenOf(parentOf(window()));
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
 public:
    enum class Kind : std::uint8_t { ListBox, ComboBox };

    ListControl(WindowHandle window, Kind kind) : Control(window), kind_(kind) {}

    LResult handle(unsigned message, WParam wParam, LParam lParam) override {
        for (const ListMessage& entry : listMessages) {
            if (message != (kind_ == Kind::ListBox ? entry.inListBox : entry.inComboBox)) continue;
            return answer(entry.request, wParam, lParam);
        }
        return Control::handle(message, wParam, lParam);
    }

 private:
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
        return WindowClass{name, CS_DBLCLKS, nullptr, makeControl};
    };
    return {
        standard(u"edit", make<EditControl>),
        standard(u"STATIC", make<StaticControl>),
        standard(u"BUTTON", make<ButtonControl>),
        standard(u"LISTBOX", makeList<ListControl::Kind::ListBox>),
        standard(u"COMBOBOX", makeList<ListControl::Kind::ComboBox>),
        standard(u"dialog", makeDialogWindow),
        standard(u"SCROLLBAR", makeScrollBar),
    };
}

}  // namespace rowvane
