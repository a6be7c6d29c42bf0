#include "dialogs/item_dialog.h"

#include "control/window_procedure.h"
#include "core/control_dialog.h"
#include "core/instance.h"
#include "expr/expr_dialog.h"
#include "platform/window/window_messages.h"
#include "rowvane/input_events.h"

namespace rowvane {

namespace {

constexpr std::u16string_view selfProperty = u"dialog.items";

}  // namespace

bool ItemDialog::run(int templateNumber) {
    controlWindowClass();  // registers the class of the lists
    return controlDialog(report_, templateNumber, WindowHandle{report_.window}, procedure, this) > 0;
}

void ItemDialog::end(bool accepted) const {
    endDialog(dialog_, accepted);
}

void ItemDialog::editItem(int id, RVInstance* columns) const {
    ItemList items = list(id);
    int column = 0;
    const int item = items.clickedItem(column);
    if (item == 0 || column > 1 || !columns) return;
    items.handled();
    items.highlight(item, true);
    std::optional<std::u16string> text = items.text(item);
    if (rvExprDialogRun(*columns, dialog_, {}, text, EmptyExpression::Refused) > 0)
        items.setText(item, text.value_or(u""));
    items.highlight(item, false);
}

LResult ItemDialog::procedure(WindowHandle window, unsigned message, WParam wParam, LParam lParam) {
    if (message == WM_INITDIALOG) {
        auto& self = *reinterpret_cast<ItemDialog*>(lParam);
        setWindowProperty(window, selfProperty, static_cast<std::uintptr_t>(lParam));
        self.dialog_ = window;
        self.drag_.emplace(window, self.targets());
        self.start();
        return 1;
    }
    auto* self = reinterpret_cast<ItemDialog*>(windowProperty(window, selfProperty));
    if (!self) return 0;
    if (self->drag_->handle(message, [=](const ItemDrag::Drop& drop) { self->take(drop); })) return 1;
    if (message != WM_COMMAND) return 0;
    constexpr int accept = 1;
    const int id = lowWord(wParam);
    const auto event = static_cast<unsigned>(highWord(wParam));
    if (event == RV_EVENT_TAB_OUT || event == RV_EVENT_BACK_TAB_OUT) {
        leaveControl(childWithId(window, id), event == RV_EVENT_BACK_TAB_OUT);
    } else if (event == RV_EVENT_ENTER) {
        self->list(id).handled();
        sendMessage(childWithId(window, accept), BM_CLICK);
    } else {
        self->command(id, event);
    }
    return 1;
}

}  // namespace rowvane
