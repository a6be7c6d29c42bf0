#include "control/user_input.h"

#include <algorithm>
#include <string>
#include <utility>

#include "column/cell_text.h"
#include "column/column_gob.h"
#include "column/drop_down_report.h"
#include "control/button_action.h"
#include "control/cell_editor.h"
#include "control/control.h"
#include "control/scroll_actions.h"
#include "control/scroll_bars.h"
#include "control/tree_changes.h"
#include "core/band.h"
#include "core/control_styles.h"
#include "core/describe_write.h"
#include "core/expression.h"
#include "core/modify.h"
#include "core/notify.h"
#include "core/table_block.h"
#include "data/accept_text.h"
#include "data/current_cell.h"
#include "documents/activation.h"
#include "objects/button_gob.h"
#include "objects/ole_gob.h"
#include "objects/paint_context.h"
#include "paint/cell_buttons.h"
#include "paint/hit_test.h"
#include "platform/text/text.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

constexpr int wheelNotch = 120, linesPerNotch = 3;

Point pointOf(LParam lParam) {
    const auto packed = static_cast<std::uintptr_t>(lParam);
    return {lowWord(packed), highWord(packed)};
}

std::optional<RVNotifyCode> mouseEvent(unsigned message) {
    switch (message) {
        case WM_RBUTTONDOWN:
            return RVNotifyCode::RightButtonDown;
        case WM_RBUTTONUP:
            return RVNotifyCode::RightButtonUp;
        case WM_RBUTTONDBLCLK:
            return RVNotifyCode::RightDoubleClicked;
        case WM_MOUSEMOVE:
            return RVNotifyCode::MouseMoved;
        default:
            return std::nullopt;
    }
}

// The letter behind the last "&" of a text; "&&" shows the sign itself. 0 for none.
char16_t accessKeyOf(std::u16string_view text) {
    char16_t key = 0;
    for (std::size_t i = 0; i + 1 < text.size(); ++i) {
        if (text[i] != u'&') continue;
        ++i;
        if (text[i] != u'&') key = toUpper(text[i]);
    }
    return key;
}

int currentRow(const RVInstance& instance) {
    return instance.table->currentRow + instance.table->currentRowInDetail;
}

// What radio buttons and lists offer for the current cell.
struct Choices {
    std::vector<DropDownReport::Choice> entries;
    int chosen = -1;
};
Choices choicesOf(RVInstance& instance, const RVColumnGob& column) {
    Choices choices;
    if (column.editStyle == RVEditStyleKind::DropDownReport) {
        choices.entries = DropDownReport::of(column).choices(instance, column);
    } else {
        for (const auto& entry : instance.table->codeTable(column.column).entries())
            if (!entry.isAdded) choices.entries.push_back({entry.display, entry.data});
    }
    if (column.editStyle == RVEditStyleKind::DropDownList && column.dropDownList.sorted)
        std::ranges::stable_sort(choices.entries, [](const auto& a, const auto& b) {
            return compareUserOrder(a.display, b.display) < 0;
        });
    const std::u16string value = storedText(instance, column, currentRow(instance));
    const auto chosen = std::ranges::find(choices.entries, value, &DropDownReport::Choice::data);
    if (chosen != choices.entries.end()) choices.chosen = static_cast<int>(chosen - choices.entries.begin());
    return choices;
}

}  // namespace

RVInstance& UserInput::instance() const {
    return control_.view().instance;
}

const RVColumnGob* UserInput::currentColumn() const {
    const RVInstance& instance = this->instance();
    const bool hasCell = instance.table->currentColumn > 0 && instance.table->row(currentRow(instance));
    return hasCell ? findColumnObject(instance, instance.table->currentColumn) : nullptr;
}

std::optional<LResult> UserInput::handle(unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
        case WM_KEYDOWN:
            return key(static_cast<int>(wParam));
        case WM_CHAR:
            return character(static_cast<char16_t>(wParam), lParam);
        case WM_SYSCHAR:
            return accessKey(static_cast<char16_t>(wParam)) ? std::optional<LResult>(0) : std::nullopt;
        case WM_SYSKEYDOWN:
            // Alt opens lists; elsewhere it belongs to menus.
            if (wParam == VK_UP || wParam == VK_DOWN) return key(static_cast<int>(wParam));
            return std::nullopt;
        case WM_LBUTTONDOWN:
            if (control_.splitBars().beginDrag(control_, pointOf(lParam))) return 0;
            return press(pointOf(lParam));
        case WM_LBUTTONUP:
            if (control_.splitBars().endDrag()) return 0;
            return release(pointOf(lParam));
        case WM_LBUTTONDBLCLK:
            return doubleClick(pointOf(lParam));
        case WM_RBUTTONDOWN:
        case WM_RBUTTONUP:
        case WM_RBUTTONDBLCLK:
        case WM_MOUSEMOVE:
            if (control_.splitBars().drag(control_, pointOf(lParam).x)) return 0;
            return tellOwner(*mouseEvent(message), pointOf(lParam));
        case WM_MOUSEWHEEL:
            wheel(highWord(wParam));
            return 0;
        case WM_CAPTURECHANGED:
            drag_.cancel();
            control_.splitBars().cancelDrag();
            return std::nullopt;
        case WM_COMMAND: {
            if (!list_ || WindowHandle::of(lParam) != list_) return std::nullopt;
            const auto entry = static_cast<int>(sendMessage(list_, LB_GETCURSEL));
            control_.takeFocus();  // the owner is told and may change the columns
            closeList();
            if (const RVColumnGob* column = currentColumn()) chooseEntry(*column, entry);
            return 0;
        }
        case WM_VSCROLL:
        case WM_HSCROLL:
            scrollBar(message, control_.splitBars().paneOf(WindowHandle::of(lParam)), lowWord(wParam),
                      static_cast<std::uint16_t>(wParam >> 16));
            return 0;
        default:
            return std::nullopt;
    }
}

// --- Keys

void tellOfKey(RVInstance& instance, int key) {
    constexpr int shift = 1, ctrl = 2;
    instance.owner.notify.words[0] = key;
    instance.owner.notify.words[1] = (keyIsDown(VK_SHIFT) ? shift : 0) + (keyIsDown(VK_CONTROL) ? ctrl : 0);
    notifyOwner(instance, RVNotifyCode::KeyPressed);
}

LResult UserInput::key(int key) {
    RVInstance& instance = this->instance();
    wheelRest_ = 0;
    tellOfKey(instance, key);
    if (key == VK_RETURN && notifyOwner(instance, RVNotifyCode::KeyAction) != 0) return 1;
    const bool wasOpen = isWindow(list_);
    if (key == VK_ESCAPE && wasOpen) {
        closeList();
        return 0;
    }
    if (key == VK_ESCAPE) {
        rvCurrentEditReload(instance);
    } else if (const RVColumnGob* column = currentColumn();
               column && !hasPlainCriteria(instance, *column, currentRow(instance))) {
        const bool isUpDown = key == VK_UP || key == VK_DOWN, isAcross = key == VK_LEFT || key == VK_RIGHT;
        const int step = key == VK_UP || key == VK_LEFT ? -1 : 1;
        const bool isRadio = column->editStyle == RVEditStyleKind::RadioButtons;
        const bool isDropDown = dropDownStyle(*column).isDropDown;
        if (isDropDown && (key == VK_F4 || (isUpDown && keyIsDown(VK_MENU)))) {
            wasOpen ? closeList() : openList();
            return 0;
        }
        const bool walks =
            isRadio ? isAcross || (isUpDown && instance.table->rowCount() == 1) : isUpDown && isDropDown;
        if (walks && stepThroughList(*column, step)) return 0;
    }
    closeList();
    const bool moved = moveByKey(key);
    control_.placeEditor();
    return !moved;
}

bool UserInput::moveByKey(int key) {
    RVInstance& instance = this->instance();
    const bool shift = keyIsDown(VK_SHIFT), ctrl = keyIsDown(VK_CONTROL);
    const bool isList = instance.windowStyle & controlIsPassive;
    using Action = ScrollAction;
    auto go = [&](Action action, RVNotifyCode atEnd) {
        if (goToCell(instance, action)) return true;
        notifyOwner(instance, atEnd);
        return false;
    };
    // In a list the rows are what the user chooses.
    auto goToRow = [&](Action action, RVNotifyCode atEnd) {
        if (!isList) {
            go(action, atEnd);
        } else {
            goToCell(instance, action);
            notifyOwner(instance, RVNotifyCode::RowReached);
        }
        return true;
    };
    auto goToEnd = [&](Action inRow, Action ofReport) {
        const int before = currentRow(instance);
        goToCell(instance, ctrl || isList ? ofReport : inRow);
        if (isList && !ctrl && currentRow(instance) != before)
            notifyOwner(instance, RVNotifyCode::RowReached);
        return true;
    };
    auto scrollAcross = [&](int code) {
        scrollBar(WM_HSCROLL, Pane::Left, code, 0);
        return true;
    };
    switch (key) {
        case VK_TAB:
            return shift ? go(Action::PriorCell, RVNotifyCode::BackTabOut)
                         : go(Action::NextCell, RVNotifyCode::TabOut);
        case VK_RETURN:
            if (shift)
                go(Action::PriorRow, RVNotifyCode::UpOut);
            else
                go(Action::NextRow, RVNotifyCode::DownOut);
            return true;
        case VK_PRIOR:
        case VK_NEXT:
            if (!ctrl) goToCell(instance, key == VK_PRIOR ? Action::PriorPage : Action::NextPage);
            return true;
        case VK_HOME:
            return goToEnd(Action::FirstColumn, Action::FirstCell);
        case VK_END:
            return goToEnd(Action::LastColumn, Action::LastCell);
        case VK_LEFT:
            return scrollAcross(SB_LINELEFT);
        case VK_RIGHT:
            return scrollAcross(SB_LINERIGHT);
        case VK_UP:
            if (instance.tree && selectNextTreeNode(instance, TreeStep::Up) == 1) return true;
            return goToRow(Action::PriorRow, RVNotifyCode::UpOut);
        case VK_DOWN:
            if (instance.tree && selectNextTreeNode(instance, TreeStep::Down) == 1) return true;
            return goToRow(Action::NextRow, RVNotifyCode::DownOut);
        default:
            return true;
    }
}

// While no editor has the focus.
LResult UserInput::character(char16_t unit, LParam lParam) {
    RVInstance& instance = this->instance();
    const RVColumnGob* column = currentColumn();
    if (!column) {
        if (unit != VK_SPACE) return 0;
        instance.owner.notify.words[2] = currentRow(instance) + 1;
        notifyOwner(instance, RVNotifyCode::Clicked);
        return 0;
    }
    if (unit < VK_SPACE) return 0;
    const bool isPlain = hasPlainCriteria(instance, *column, currentRow(instance));
    if (!isPlain && column->editStyle == RVEditStyleKind::CheckBox && column->isStyleComplete()) {
        if (unit == VK_SPACE) toggle(*column);
        return 0;
    }
    if (const DropDownStyle style = dropDownStyle(*column);
        !isPlain && style.isDropDown && !style.allowEdit) {
        // Each time on to the next entry that begins with it.
        const Choices choices = choicesOf(instance, *column);
        const int count = static_cast<int>(choices.entries.size());
        for (int step = 1; step <= count; ++step) {
            const int entry = (choices.chosen + step) % count;
            if (!startsWithCaseBlind(choices.entries[static_cast<std::size_t>(entry)].display, {&unit, 1}))
                continue;
            chooseEntry(*column, entry);
            break;
        }
        return 0;
    }
    // The cell may have been scrolled out of sight.
    goToCell(instance, ScrollAction::ToRow, currentRow(instance));
    control_.placeEditor();
    if (control_.editor().isOpen()) sendMessage(control_.editor().window(), WM_CHAR, unit, lParam);
    return 1;
}

// Alt and a letter lead to the column that has it, or press the button whose text shows it.
bool UserInput::accessKey(char16_t unit) {
    RVInstance& instance = this->instance();
    const char16_t key = toUpper(unit);
    const int row = currentRow(instance);
    if (instance.table->rowCount() == 0 || key == 0) return false;
    for (const auto& object : instance.detail->objects()) {
        if (object->kind() != RVGobKind::Column) continue;
        const auto& column = static_cast<const RVColumnGob&>(*object);
        const bool isCheckBox = column.editStyle == RVEditStyleKind::CheckBox;
        const bool isMeant = (!column.accelerator.empty() && toUpper(column.accelerator.front()) == key) ||
                             (isCheckBox && accessKeyOf(column.checkBox.text) == key);
        if (!isMeant) continue;
        const int number = column.column;
        goToCell(instance, ScrollAction::ToColumn, number);
        control_.takeFocus();
        const RVColumnGob* entered = currentColumn();
        if (isCheckBox && entered && entered->column == number) toggle(*entered);
        return true;
    }
    instance.evaluation.row = row;
    std::u16string buffer;
    for (const RVBand* band : {instance.detail.get(), instance.headers.front().get(), instance.summary.get(),
                               instance.footer.get()}) {
        if (!band) continue;
        for (const auto& object : band->objects()) {
            if (object->kind() != RVGobKind::Button) continue;
            const auto& button = static_cast<const RVButtonGob&>(*object);
            if (accessKeyOf(rvExprTextAttr(instance, button.text, buffer)) != key) continue;
            rvButtonAction(instance, button, row);
            return true;
        }
    }
    return false;
}

// --- Mouse

LResult UserInput::press(Point at) {
    RVInstance& instance = this->instance();
    wheelRest_ = 0;
    const bool wasOpen = isWindow(list_);
    closeList();
    if (clickTree(control_.view(), at)) return 0;
    if (tellOwner(RVNotifyCode::Clicked, at) != 0) return 1;

    if (drag_.begin(control_, at) && !drag_.moves()) return 1;
    ReportView& view = control_.view();
    const HitPlace place = rvHitTest(view, at);
    if (place.gob && place.gob->kind() == RVGobKind::Button) {
        view.pressedButton = place.gob;
        view.pressedRow = place.row;
        invalidateWindow(static_cast<WindowHandle>(instance.window), Erase::No);
        return 0;
    }
    if (!instance.print.preview) enterCellAt(at);
    if (wasOpen) closeList();  // the second click on an arrow
    return drag_.isRunning();
}

void UserInput::enterCellAt(Point at) {
    RVInstance& instance = this->instance();
    const RVTableBlock& table = *instance.table;
    const CellPlace current{currentRow(instance), findColumnObject(instance, table.currentColumn)};
    const auto cell = rvHitTestItem(control_.view(), at, current);
    const std::int32_t row = cell ? cell->row : rvHitTestRowColumn(control_.view(), at).row;
    const int column = cell ? cell->column->column : 0;
    const bool isCurrent = row == current.row && (!cell || column == table.currentColumn);
    if (row >= 0 && !isCurrent) {
        if (!rvAcceptText(instance)) return control_.takeFocus();
        // Beside the cells only the row is chosen.
        if (cell ? !rvSetEditCell(instance, row, column) : !rvSetCurrentRow(instance, row))
            return control_.takeFocus();
    }
    control_.takeFocus();
    const RVColumnGob* entered = currentColumn();
    if (cell && entered && entered->column == column && currentRow(instance) == row) clickCell(*entered, at);
}

void UserInput::clickCell(const RVColumnGob& column, Point at) {
    RVInstance& instance = this->instance();
    if (instance.readOnly || !column.isStyleComplete() ||
        hasPlainCriteria(instance, column, currentRow(instance)))
        return;
    if (column.editStyle == RVEditStyleKind::CheckBox) return toggle(column);
    const ReportView& view = control_.view();
    const auto cell = rvObjectRowRect(view, column, currentRow(instance), paneAt(view, at.x));
    if (const DropDownStyle style = dropDownStyle(column); style.isDropDown && cell) {
        const ArrowButton arrow = arrowButton(RVPaintAccentHelper(instance), column, *cell);
        if (!style.allowEdit || arrow.outer.contains(at)) openList();
        return;
    }
    if (column.editStyle != RVEditStyleKind::RadioButtons) return;
    const int count = static_cast<int>(instance.table->codeTable(column.column).entries().size());
    if (!cell || count < 2) return;
    const RadioButtonGrid grid(column, *cell, count);
    if (!grid.isEmpty()) chooseEntry(column, grid.at(at));
}

LResult UserInput::release(Point at) {
    RVInstance& instance = this->instance();
    ReportView& view = control_.view();
    const RVGob* pressed = std::exchange(view.pressedButton, nullptr);
    if (drag_.isRunning() && drag_.finish(control_, at)) {
        // Changing the report has made the pointer stale, and it was no click.
        pressed = nullptr;
        invalidateWindow(static_cast<WindowHandle>(instance.window), Erase::No);
    }
    if (pressed) {
        const HitPlace place = rvHitTest(view, at);
        invalidateWindow(static_cast<WindowHandle>(instance.window), Erase::No);
        if (place.gob == pressed && pressed->kind() == RVGobKind::Button && place.row == view.pressedRow &&
            (!instance.print.preview || instance.print.previewButtons))
            rvButtonAction(instance, static_cast<const RVButtonGob&>(*place.gob), place.row);
    }
    const LResult answer = tellOwner(RVNotifyCode::LeftButtonUp, at);
    if (answer == 0 && (instance.windowStyle & controlIsPassive) && !pressed)
        notifyOwner(instance, RVNotifyCode::RowReached);
    return answer;
}

// The second press of a check box counts like the first.
LResult UserInput::doubleClick(Point at) {
    if (tellOwner(RVNotifyCode::DoubleClicked, at) != 0) return 1;
    if (editDocument(at)) return 0;
    const CellPlace place = rvHitTestRowColumn(control_.view(), at);
    const RVColumnGob* column = currentColumn();
    if (column && place.column == column && place.row == currentRow(instance())) clickCell(*column, at);
    return 0;
}

// A document opens in the program that it belongs to. False where there is none.
bool UserInput::editDocument(Point at) {
    const HitPlace place = rvHitTest(control_.view(), at);
    if (!place.gob || !showsDocuments(*place.gob) || instance().readOnly || instance().print.preview)
        return false;
    auto& gob = static_cast<RVDocumentGob&>(*place.gob);
    if (gob.kind() == RVGobKind::Ole && static_cast<const RVOleGob&>(gob).activation != 1) return false;
    const Rect rect = rvGobRect(control_.view(), gob, place.row, paneAt(control_.view(), at.x));
    if (const Status activated = activateDocument(instance(), gob, place.row, rect); !activated)
        instance().messageText = activated.error().text;
    return true;
}

LResult UserInput::tellOwner(RVNotifyCode code, Point at) {
    RVInstance& instance = this->instance();
    if (!ownerWants(instance, code)) return 0;
    const ReportView& view = control_.view();
    const HitPlace place = rvHitTest(view, at);
    const auto row = place.band == instance.detail.get() ? rvRowRect(view, place.row) : std::nullopt;
    clicked_ = {row && row->contains(at) ? place.row + 1 : 0, place.gob ? place.gob->tableColumn() : 0};
    instance.owner.notify.words[0] = at.x;
    instance.owner.notify.words[1] = at.y;
    instance.owner.notify.words[2] = clicked_.row;
    instance.owner.notify.object = place.gob;
    const LResult answer = notifyOwner(instance, code);
    clicked_ = {};
    return answer;
}

// --- Values that are chosen, not typed

void UserInput::putIntoItem(const std::u16string& data) {
    RVInstance& instance = this->instance();
    if (instance.readOnly) return;
    instance.editing.changed = true;
    if (!rvAcceptText(instance, data)) instance.editing.changed = false;
    rvCurrentEditReload(instance);
}

void UserInput::toggle(const RVColumnGob& column) {
    const CheckBoxStyle& style = column.checkBox;
    const std::u16string value = storedText(instance(), column, currentRow(instance()));
    auto is = [&](const std::u16string& state) {
        return equalCaseBlind(value, state.empty() ? u"null!" : state);
    };
    const std::u16string& next = is(style.on)                            ? style.off
                                 : is(style.off) && !style.other.empty() ? style.other
                                                                         : style.on;
    putIntoItem(next.empty() ? u"null!" : next);
}

void UserInput::chooseEntry(const RVColumnGob& column, int entry) {
    const Choices choices = choicesOf(instance(), column);
    if (entry < 0 || entry >= static_cast<int>(choices.entries.size()) || entry == choices.chosen) return;
    putIntoItem(choices.entries[static_cast<std::size_t>(entry)].data);
}

bool UserInput::stepThroughList(const RVColumnGob& column, int step) {
    const Choices choices = choicesOf(instance(), column);
    if (choices.entries.empty()) return false;
    const int entry = choices.chosen < 0 ? 0 : choices.chosen + step;
    if (entry < 0 || entry >= static_cast<int>(choices.entries.size())) return true;
    if (isWindow(list_)) sendMessage(list_, LB_SETCURSEL, static_cast<WParam>(entry));
    chooseEntry(column, entry);
    return true;
}

void UserInput::closeList() {
    destroyWindow(std::exchange(list_, {}));
}

// Below the cell; it goes with the next key or click that isn't for it.
void UserInput::openList() {
    closeList();
    if (instance().readOnly || notifyOwner(instance(), RVNotifyCode::DropDown) != 0) return;
    const RVColumnGob* current = currentColumn();  // the owner may have gone elsewhere
    if (!current || !dropDownStyle(*current).isDropDown) return;
    const RVColumnGob& column = *current;
    const ReportView& view = control_.view();
    const auto cell = rvColumnCellRect(view, column, currentRow(instance()));
    const Choices choices = choicesOf(instance(), column);
    if (!cell || choices.entries.empty()) return;
    const auto window = static_cast<WindowHandle>(instance().window);
    RVPaintContext context(instance());
    const RealFont& font = context.font(column.font);
    constexpr int usualLines = 8, borders = 2;
    const bool isReport = column.editStyle == RVEditStyleKind::DropDownReport;
    const int mostLines =
        isReport && column.dropDownReport.lines > 0 ? column.dropDownReport.lines : usualLines;
    const int percent =
        isReport && column.dropDownReport.percentWidth > 0 ? column.dropDownReport.percentWidth : 100;
    const int count = static_cast<int>(choices.entries.size());
    list_ = createWindow({.className = u"LISTBOX",
                          .style = WS_POPUP | WS_BORDER | LBS_NOTIFY | (count > mostLines ? WS_VSCROLL : 0),
                          .parent = window});
    const Point corner = clientToScreen(window, {cell->left, cell->top});
    placeBeside(
        list_, {corner.x, corner.y, corner.x + cell->width(), corner.y + cell->height()},
        {cell->width() * percent / 100, std::min(count, mostLines) * font.metrics().height + borders});
    sendMessage(list_, WM_SETFONT, reinterpret_cast<WParam>(&font));
    for (const auto& entry : choices.entries)
        sendMessage(list_, LB_ADDSTRING, 0, reinterpret_cast<LParam>(entry.display.c_str()));
    sendMessage(list_, LB_SETCURSEL, static_cast<WParam>(choices.chosen));
    showWindow(list_, true);
}

// --- Scrolling

void UserInput::wheel(int distance) {
    RVInstance& instance = this->instance();
    if (keyIsDown(VK_CONTROL)) {
        const int zoom = instance.zoom + (distance > 0 ? 10 : -10);
        if (zoom > 0) rvModify(instance, u"rowvane.zoom=" + numberText(zoom));
        return;
    }
    wheelRest_ += distance;
    const int lines = wheelRest_ / wheelNotch * linesPerNotch;
    wheelRest_ %= wheelNotch;
    for (int line = 0; line < std::abs(lines); ++line)
        scrollBar(WM_VSCROLL, Pane::Left, lines > 0 ? SB_LINEUP : SB_LINEDOWN, 0);
}

void UserInput::scrollBar(unsigned message, Pane pane, int code, int thumb) {
    closeList();
    if (message == WM_HSCROLL)
        scrollAcross(control_, pane, code, thumb);
    else
        scrollDown(control_, code, thumb);
    control_.placeEditor();
}

}  // namespace rowvane
