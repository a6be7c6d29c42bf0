#include "platform/window/standard_controls.h"

#include <algorithm>
#include <string>
#include <utility>

#include "platform/draw/text_layout.h"
#include "platform/text/text.h"
#include "platform/window/button_glyphs.h"
#include "platform/window/control_look.h"
#include "platform/window/edit_control.h"
#include "platform/window/list_control.h"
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
        // Mouse input goes to the window below.
        if (message == WM_NCHITTEST) return HTTRANSPARENT;
        if (message == WM_ENABLE) invalidateWindow(window(), Erase::No);
        return Control::handle(message, wParam, lParam);
    }

 protected:
    void paint(Canvas& canvas) override {
        ControlColors colors{GetSysColor(isWindowEnabled(window()) ? COLOR_WINDOWTEXT : COLOR_GRAYTEXT),
                             GetSysColor(COLOR_BTNFACE)};
        if (!askColors(window(), WM_CTLCOLORSTATIC, colors)) return;
        Size size = clientSize(window());
        Rect area{0, 0, size.width, size.height};
        std::uint32_t kind = windowStyle(window()) & 15;
        if (kind == SS_BLACKRECT) return canvas.fillRect(area, {.color = 0});
        if (colors.background) canvas.fillRect(area, {.color = *colors.background});
        if (kind == SS_BLACKFRAME) return canvas.frameRect(area, {.color = 0});
        // The alignments 0 to 2 have the values of DT_CENTER and DT_RIGHT.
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
                           GlyphStyle::Sunken);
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

    // Unchecks the other radio buttons of the group. A group is all controls from one with WS_GROUP to the
    // next.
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

template <typename Type>
std::unique_ptr<Control> make(WindowHandle window) {
    return std::make_unique<Type>(window);
}

template <ListKind kind>
std::unique_ptr<Control> make(WindowHandle window) {
    return makeList(window, kind);
}

}  // namespace

std::vector<WindowClass> standardWindowClasses() {
    auto standard = [](const char16_t* name, auto makeControl) {
        return WindowClass{name, CS_DBLCLKS, nullptr, makeControl, COLOR_BTNFACE};
    };
    return {
        standard(u"edit", make<EditControl>),          standard(u"QFEDIT105", make<MaskedEdit>),
        standard(u"STATIC", make<StaticControl>),      standard(u"BUTTON", make<ButtonControl>),
        standard(u"LISTBOX", make<ListKind::ListBox>), standard(u"COMBOBOX", make<ListKind::ComboBox>),
        standard(u"TABS", make<ListKind::Tabs>),       standard(u"dialog", makeDialogWindow),
        standard(u"SCROLLBAR", makeScrollBar),
    };
}

}  // namespace rowvane
