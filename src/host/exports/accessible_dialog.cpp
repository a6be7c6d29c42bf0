#include "host/exports/accessible_dialog.h"

#include <algorithm>

#include "host/api_frame.h"
#include "html/cell_content.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "platform/window/dialogs.h"
#include "platform/window/edit_control.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

std::int32_t roleOf(WindowHandle window) {
    const std::u16string name = classNameOf(window);
    const auto is = [&](std::u16string_view className) { return equalCaseBlind(name, className); };
    if (is(u"STATIC")) return RV_ROLE_STATIC_TEXT;
    if (is(u"edit")) return RV_ROLE_TEXT;
    if (is(u"LISTBOX") || is(u"COMBOBOX") || is(u"TABS")) return RV_ROLE_COMBO_BOX;
    if (!is(u"BUTTON")) return 0;
    switch (windowStyle(window) & 15) {
        case BS_GROUPBOX:
            return RV_ROLE_GROUPING;
        case BS_AUTOCHECKBOX:
            return RV_ROLE_CHECK_BUTTON;
        case BS_AUTORADIOBUTTON:
            return RV_ROLE_RADIO_BUTTON;
        default:
            return RV_ROLE_PUSH_BUTTON;
    }
}

// Returns the children of the dialog, also those of its pages.
std::vector<WindowHandle> childrenIn(RVHandle dialog) {
    std::vector<WindowHandle> children = descendantsOf(windowOf(dialog));
    std::erase_if(children,
                  [](WindowHandle child) { return roleOf(child) == 0 || !Dialog(parentOf(child)).isOpen(); });
    return children;
}

// Calls `work` for a child. Returns `gone` if it doesn't exist.
template <typename Answer, typename Work>
Answer onChild(RVHandle dialog, std::int64_t number, Answer gone, Work work) {
    return guarded([&]() -> Answer {
        const std::vector<WindowHandle> children = childrenIn(dialog);
        const bool exists = number > 0 && number <= std::ssize(children);
        return exists ? work(children[static_cast<std::size_t>(number - 1)]) : gone;
    });
}

std::u16string valueOf(WindowHandle child) {
    switch (roleOf(child)) {
        case RV_ROLE_STATIC_TEXT:
            return nameInDialog(child);
        case RV_ROLE_TEXT:
            return windowText(child);
        case RV_ROLE_COMBO_BOX: {
            const Dialog dialog(parentOf(child));
            const int chosen = dialog.chosen(windowId(child));
            return chosen < 0 ? windowText(child)
                              : dialog.items(windowId(child))[static_cast<std::size_t>(chosen)];
        }
        default:
            return {};
    }
}

bool isChecked(WindowHandle child) {
    return sendMessage(child, BM_GETCHECK) == 1;
}

std::u16string textOfChild(WindowHandle child, std::int32_t kind) {
    if (kind == RV_ACCESSIBLE_NAME) return nameInDialog(child);
    if (kind == RV_ACCESSIBLE_VALUE) return valueOf(child);
    if (kind != RV_ACCESSIBLE_ACTION) return {};
    switch (roleOf(child)) {
        case RV_ROLE_PUSH_BUTTON:
            return stringOrNotice(text_id::ActionPress);
        case RV_ROLE_CHECK_BUTTON:
        case RV_ROLE_RADIO_BUTTON:
            return stringOrNotice(isChecked(child) ? text_id::ActionUncheck : text_id::ActionCheck);
        default:
            return {};
    }
}

std::int32_t stateOf(WindowHandle child) {
    const std::int32_t role = roleOf(child);
    const bool isReadOnly = role == RV_ROLE_TEXT && (windowStyle(child) & ES_READONLY);
    const bool isBox = role == RV_ROLE_CHECK_BUTTON || role == RV_ROLE_RADIO_BUTTON;
    return (isWindowVisible(child) ? 0 : RV_STATE_INVISIBLE) |
           (isReadOnly || !isWindowEnabled(child) ? RV_STATE_READ_ONLY : 0) |
           (isBox && isChecked(child) ? RV_STATE_CHECKED : 0);
}

}  // namespace

constexpr RVAccessible accessibleDialog = {
    .size = sizeof(RVAccessible),
    .count = [](RVHandle dialog, std::int64_t child) -> std::int64_t {
        return child == 0 ? guarded([=] { return std::ssize(childrenIn(dialog)); }) : 0;
    },
    .text = [](RVHandle dialog, std::int64_t child, std::int32_t, std::int32_t kind) -> char16_t* {
        return onChild(dialog, child, static_cast<char16_t*>(nullptr), [=](WindowHandle found) {
            const std::u16string text = textOfChild(found, kind);
            return text.empty() ? nullptr : handOut(text);
        });
    },
    .role = [](RVHandle dialog, std::int64_t child, std::int32_t) -> std::int32_t {
        return child == 0 ? RV_ROLE_WINDOW : onChild(dialog, child, std::int32_t{RV_ERR_ROW}, roleOf);
    },
    .state = [](RVHandle dialog, std::int64_t child, std::int32_t) -> std::int32_t {
        return child == 0 ? 0 : onChild(dialog, child, std::int32_t{RV_ERR_ROW}, stateOf);
    },
    .place = [](RVHandle dialog, std::int64_t child, RVRect* place) -> std::int32_t {
        return onChild(dialog, child, std::int32_t{RV_ERR_ROW}, [=](WindowHandle found) {
            const Rect corner = windowRect(windowOf(dialog)), rect = windowRect(found);
            *place = {rect.left - corner.left, rect.top - corner.top, rect.right - corner.left,
                      rect.bottom - corner.top};
            return 0;
        });
    },
    .act = [](RVHandle dialog, std::int64_t child, std::int32_t) -> std::int32_t {
        return onChild(dialog, child, std::int32_t{RV_ERR_FAILED}, [](WindowHandle found) -> std::int32_t {
            if (textOfChild(found, RV_ACCESSIBLE_ACTION).empty() || !isWindowEnabled(found))
                return RV_ERR_FAILED;
            sendMessage(found, BM_CLICK);
            return 0;
        });
    },
    .childWithFocus = [](RVHandle dialog) -> std::int64_t {
        return guarded([=]() -> std::int64_t {
            const std::vector<WindowHandle> children = childrenIn(dialog);
            const WindowHandle focus = enteredWindow(windowOf(dialog));
            const auto found = std::ranges::find_if(
                children, [=](WindowHandle child) { return child == focus || isChild(child, focus); });
            return found == children.end() ? 0 : found - children.begin() + 1;
        });
    },
    .selection = [](RVHandle dialog, std::int32_t* start, std::int32_t* end) -> std::int32_t {
        return guarded([=] { return selectionIn(enteredWindow(windowOf(dialog)), start, end); });
    },
};

std::u16string nameInDialog(WindowHandle child) {
    const std::int32_t role = roleOf(child);
    const bool isLabeled = role == 0 || role == RV_ROLE_TEXT || role == RV_ROLE_COMBO_BOX;
    if (!isLabeled) return withoutAccessKeys(windowText(child));
    std::u16string name;
    const WindowHandle last = previousSibling(child);
    for (WindowHandle label = last;
         roleOf(label) == RV_ROLE_STATIC_TEXT && windowRect(label).top == windowRect(last).top;
         label = previousSibling(label))
        name.insert(0, withoutAccessKeys(windowText(label)) + (name.empty() ? u"" : u" "));
    return name;
}

std::int32_t selectionIn(WindowHandle editor, std::int32_t* start, std::int32_t* end) {
    if (!start || !end) return RV_ERR_HANDLE;
    if (!findEdit(editor)) return RV_ERR_FAILED;
    std::uint32_t first = 0, last = 0;
    sendMessage(editor, EM_GETSEL, reinterpret_cast<WParam>(&first), reinterpret_cast<LParam>(&last));
    *start = static_cast<std::int32_t>(first);
    *end = static_cast<std::int32_t>(last);
    return 0;
}

}  // namespace rowvane
