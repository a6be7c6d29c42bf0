#include "control/user_input.h"

#include <algorithm>
#include <string>
#include <utility>

#include "column/cell_text.h"
#include "column/column_gob.h"
#include "column/current_column.h"
#include "control/button_action.h"
#include "control/cell_choices.h"
#include "control/control.h"
#include "control/flag_raised.h"
#include "control/scroll_actions.h"
#include "control/scroll_bars.h"
#include "control/tree_changes.h"
#include "core/band.h"
#include "core/control_styles.h"
#include "core/definition/describe_write.h"
#include "core/definition/modify.h"
#include "core/expression.h"
#include "core/instance_registry.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/editing/accept_text.h"
#include "data/editing/current_cell.h"
#include "documents/activation.h"
#include "objects/button_gob.h"
#include "objects/ole_gob.h"
#include "objects/paint_context.h"
#include "objects/tree_settings.h"
#include "paint/cell_buttons.h"
#include "paint/hit_test.h"
#include "platform/settings.h"
#include "platform/text/text.h"
#include "platform/window/input.h"
#include "platform/window/message_queue.h"
#include "platform/window/update_region.h"
#include "platform/window/window_messages.h"

namespace rowvane {

namespace {

constexpr int wheelNotch = 120, linesPerNotch = 3;

Point pointOf(LParam lParam) {
    const auto packed = static_cast<std::uintptr_t>(lParam);
    return {lowWord(packed), highWord(packed)};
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

}  // namespace

RVInstance& UserInput::instance() const {
    return control_.instance();
}

void UserInput::repaint() const {
    invalidateWindow(static_cast<WindowHandle>(instance().window), Erase::No);
}

void UserInput::paint(Canvas& canvas) const {
    if (drag_) drag_->paint(canvas);
}

// Null where nobody sees the cell: in a preview, or below a closed node.
const RVColumnGob* UserInput::currentColumn() const {
    const RVInstance& instance = this->instance();
    const auto line = control_.view().layout.line(currentDataRow(instance));
    return line && line->height > 0 && !instance.print.preview ? currentColumnObject(instance) : nullptr;
}

RVEditStyleKind UserInput::styleOf(const RVColumnGob& column) const {
    return rvColumnEditStyle(instance(), column, currentDataRow(instance()));
}

std::optional<LResult> UserInput::handle(unsigned message, WParam wParam, LParam lParam) {
    switch (message) {
        case WM_KEYDOWN:
            return key(static_cast<int>(wParam));
        case WM_CHAR:
            return character(static_cast<char16_t>(wParam), lParam);
        case WM_SYSCHAR:
            return systemCharacter(static_cast<char16_t>(wParam));
        case WM_SYSCOMMAND:
            return std::exchange(swallowsMenu_, false) ? std::optional<LResult>(0) : std::nullopt;
        case WM_SYSKEYDOWN:
            // Alt opens lists; elsewhere it belongs to menus.
            if (wParam == VK_UP || wParam == VK_DOWN) return key(static_cast<int>(wParam));
            return std::nullopt;
        case WM_LBUTTONDOWN:
            return press(pointOf(lParam));
        case WM_LBUTTONUP:
            return release(pointOf(lParam));
        case WM_LBUTTONDBLCLK:
            return doubleClick(pointOf(lParam));
        case WM_MOUSEMOVE:
            return move(pointOf(lParam));
        case WM_MOUSELEAVE:
            lightUp({});
            return 0;
        case WM_RBUTTONDOWN:
            return tellOfMouse(RVNotifyCode::RightButtonDown, pointOf(lParam));
        case WM_RBUTTONUP:
            return tellOfMouse(RVNotifyCode::RightButtonUp, pointOf(lParam));
        case WM_RBUTTONDBLCLK:
            return tellOfMouse(RVNotifyCode::RightDoubleClicked, pointOf(lParam));
        case WM_MOUSEWHEEL:
            wheel(highWord(wParam));
            return 0;
        case WM_CAPTURECHANGED:
            letGo();
            return std::nullopt;
        case WM_CANCELMODE:
            if (captureWindow() == static_cast<WindowHandle>(instance().window)) releaseCapture();
            return 0;
        case WM_TIMER:
            if (drag_)
                drag_->tick(screenToClient(static_cast<WindowHandle>(instance().window), mousePosition()));
            return 0;
        case WM_COMMAND:
            if (!dropDown_.handleCommand(WindowHandle::of(lParam), static_cast<std::uint16_t>(wParam >> 16)))
                return std::nullopt;
            return 0;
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

std::int32_t tellOfKey(RVInstance& instance, int key) {
    constexpr int shift = 1, ctrl = 2;
    instance.owner.notify.words[0] = key;
    instance.owner.notify.words[1] = (keyIsDown(VK_SHIFT) ? shift : 0) + (keyIsDown(VK_CONTROL) ? ctrl : 0);
    return notifyOwner(instance, RVNotifyCode::KeyPressed);
}

LResult UserInput::key(int key) {
    RVInstance& instance = this->instance();
    wheelRest_ = 0;
    if (tellOfKey(instance, key) != 0) return 1;
    if (key == VK_RETURN && notifyOwner(instance, RVNotifyCode::KeyAction) != 0) return 1;
    if (key == VK_DECIMAL) return character(settings().regional().decimalMark, 0);
    const RVColumnGob* column = currentColumn();
    const DropDownStyle list = column ? dropDownStyle(*column) : DropDownStyle();
    const bool isUpDown = key == VK_UP || key == VK_DOWN, opensList = isUpDown && keyIsDown(VK_MENU);
    if (key == VK_ESCAPE) {
        if (dropDown_.isOpen() && !list.showList) {
            dropDown_.close();
            return 0;
        }
        rvCurrentEditReload(instance);
    } else if (column) {
        const RVEditStyleKind style = styleOf(*column);
        const bool isAcross = key == VK_LEFT || key == VK_RIGHT;
        const int step = key == VK_UP || key == VK_LEFT ? -1 : 1;
        const bool isRadio = style == RVEditStyleKind::RadioButtons;
        const bool isDropDown =
            style == RVEditStyleKind::DropDownList || style == RVEditStyleKind::DropDownReport;
        if (isDropDown && (key == VK_F4 || opensList)) {
            if (list.showList) return 0;
            if (dropDown_.isOpen())
                dropDown_.close();
            else if (showCurrentCell())
                dropDown_.open();
            return 0;
        }
        const bool walks =
            isRadio ? isAcross || (isUpDown && instance.table->rowCount() == 1) : isUpDown && isDropDown;
        if (walks && (column = showCurrentCell()) && stepThroughList(*column, step)) return 0;
    }
    if (opensList) return 0;
    dropDown_.hide();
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
        const int before = currentDataRow(instance);
        goToCell(instance, ctrl || isList ? ofReport : inRow);
        if (isList && !ctrl && currentDataRow(instance) != before)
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
            return openNode(false) || scrollAcross(SB_LINELEFT);
        case VK_RIGHT:
            return openNode(true) || scrollAcross(SB_LINERIGHT);
        case VK_UP:
            if (walkTree(TreeStep::Up)) return true;
            return goToRow(Action::PriorRow, RVNotifyCode::UpOut);
        case VK_DOWN:
            if (walkTree(TreeStep::Down)) return true;
            return goToRow(Action::NextRow, RVNotifyCode::DownOut);
        default:
            return true;
    }
}

// False without a selected node.
bool UserInput::walkTree(TreeStep step) {
    RVInstance& instance = this->instance();
    if (!instance.tree || selectNextTreeNode(instance, step) != 1) return false;
    if (const auto node = instance.tree->state.selected(instance)) showTreeNode(control_, node->row);
    return true;
}

// The selected node of a tree. False where it has nothing to open or close.
bool UserInput::openNode(bool expand) {
    RVInstance& instance = this->instance();
    if (!instance.tree || keyIsDown(VK_MENU)) return false;
    const auto node = instance.tree->state.selected(instance);
    const bool isGroup = node && node->level < static_cast<std::int32_t>(instance.groups.size());
    if (!isGroup || instance.tree->state.isExpanded(instance, node->row, node->level) == expand) return false;
    expandTreeNodes(instance, expand ? Expand::Yes : Expand::No, TreeNodes::One, node->row, node->level);
    return true;
}

// Nobody changes a cell that is out of sight. The owner hears of it, and may take the cell away.
const RVColumnGob* UserInput::showCurrentCell() {
    RVInstance& instance = this->instance();
    goToCell(instance, ScrollAction::ToRow, currentDataRow(instance));
    return currentColumn();
}

// While no editor has the focus.
LResult UserInput::character(char16_t unit, LParam lParam) {
    RVInstance& instance = this->instance();
    const RVColumnGob* column = currentColumn();
    const auto style = column ? std::optional(styleOf(*column)) : std::nullopt;
    const bool takesText =
        column && style != RVEditStyleKind::CheckBox && style != RVEditStyleKind::RadioButtons;
    // Where nobody types, a letter leads on without the alt key.
    if (!takesText && unit != VK_SPACE) return accessKey(unit);
    if (!column) {
        instance.owner.notify.words[2] = currentDataRow(instance) + 1;
        notifyOwner(instance, RVNotifyCode::Clicked);
        return 0;
    }
    constexpr char16_t paste = u'V' - 64;
    if (unit < VK_SPACE && unit != VK_BACK && unit != paste) return 0;
    column = showCurrentCell();
    if (!column) return 0;
    switch (styleOf(*column)) {
        case RVEditStyleKind::CheckBox:
            toggle(*column);
            return 0;
        case RVEditStyleKind::RadioButtons:
            return 0;
        case RVEditStyleKind::DropDownList:
        case RVEditStyleKind::DropDownReport:
            if (dropDownStyle(*column).allowEdit && !isSortCell(instance, currentDataRow(instance))) break;
            if (unit >= VK_SPACE) letter(*column, unit);
            return 0;
        default:
            break;
    }
    control_.SelectCells(u"");
    control_.placeEditor();
    if (control_.editor().isOpen()) sendMessage(control_.editor().window(), WM_CHAR, unit, lParam);
    return 1;
}

// Letters that come quickly are searched together; alone they go from entry to entry.
void UserInput::letter(const RVColumnGob& column, char16_t unit) {
    constexpr std::uint32_t pause = 1000;
    if (messageTime() - std::exchange(lastLetter_, messageTime()) >= pause) letters_.clear();
    letters_ += unit;
    auto data = choiceByLetters(instance(), column, letters_);
    if (!data && letters_.size() > 1) {
        letters_ = unit;
        data = choiceByLetters(instance(), column, letters_);
    }
    if (!data) return letters_.clear();
    putIntoItem(instance(), *data);
    if (const RVColumnGob* now = currentColumn()) dropDown_.mark(choicesOf(instance(), *now).chosen);
}

std::optional<LResult> UserInput::systemCharacter(char16_t unit) {
    if (accessKey(unit)) {
        swallowsMenu_ = true;
        return 0;
    }
    systemCharacter_ = unit;
    const bool isUsed = notifyOwner(instance(), RVNotifyCode::SystemCharacter) != 0;
    systemCharacter_ = 0;
    swallowsMenu_ = isUsed;
    return isUsed ? std::optional<LResult>(0) : std::nullopt;
}

bool UserInput::accessKey(char16_t unit) {
    RVInstance& instance = this->instance();
    const char16_t key = toUpper(unit);
    const int row = currentDataRow(instance);
    if (instance.table->rowCount() == 0 || key == 0) return false;
    for (const auto& object : instance.detail->objects()) {
        if (object->kind() != RVGobKind::Column) continue;
        const auto& column = static_cast<const RVColumnGob&>(*object);
        const bool isCheckBox = column.editStyle == RVEditStyleKind::CheckBox;
        int entry = -1;  // the radio button that shows it
        if (column.editStyle == RVEditStyleKind::RadioButtons) {
            const auto& entries = instance.table->codeTable(column.column).entries();
            const auto named = std::ranges::find_if(
                entries, [key](const auto& shown) { return accessKeyOf(shown.display) == key; });
            if (named != entries.end()) entry = static_cast<int>(named - entries.begin());
        }
        const bool isMeant = (!column.accelerator.empty() && toUpper(column.accelerator.front()) == key) ||
                             (isCheckBox && accessKeyOf(column.checkBox.text) == key) || entry >= 0;
        if (!isMeant) continue;
        const int number = column.column;
        goToCell(instance, ScrollAction::ToColumn, number);
        control_.takeFocus();
        const RVColumnGob* entered = currentColumn();
        if (!entered || entered->column != number) return true;
        if (isCheckBox) toggle(*entered);
        if (entry >= 0) chooseEntry(instance, choicesOf(instance, *entered), entry);
        return true;
    }
    instance.evaluation.row = row;
    std::u16string buffer;
    for (const RVBand* band : instance.bands()) {
        for (const auto& object : band->objects()) {
            if (object->kind() != RVGobKind::Button) continue;
            const auto& button = static_cast<const RVButtonGob&>(*object);
            if (accessKeyOf(rvExprTextAttr(instance, button.text, buffer)) != key) continue;
            press(button, row);
            return true;
        }
    }
    return false;
}

// --- Mouse

// In a preview the report is smaller than on its paper.
HitPlace UserInput::placeAt(Point at) {
    const std::optional<Point> onReport = control_.onReport(at);
    return onReport ? rvHitTest(control_.view(), *onReport) : HitPlace();
}

LResult UserInput::tellOfMouse(RVNotifyCode code, Point at) {
    RVInstance& instance = this->instance();
    if (!ownerWants(instance, code)) return 0;
    const HitPlace place = placeAt(at);
    const std::optional<Point> onReport = control_.onReport(at);
    const auto row =
        place.band == instance.detail.get() ? rvRowRect(control_.view(), place.row) : std::nullopt;
    clicked_ = {row && row->contains(*onReport) ? place.row + 1 : 0,
                place.gob ? place.gob->tableColumn() : 0};
    instance.owner.notify.words[0] = at.x;
    instance.owner.notify.words[1] = at.y;
    instance.owner.notify.words[2] = clicked_.row;
    instance.owner.notify.object = place.gob;
    const LResult answer = notifyOwner(instance, code);
    clicked_ = {};
    return answer;
}

void UserInput::hold(std::unique_ptr<Drag> drag) {
    const auto window = static_cast<WindowHandle>(instance().window);
    const std::uint32_t id = instance().id;
    setCapture(window);  // may take it from somebody else, who is told
    if (!findInstance(id)) throw InstanceGone{id};
    drag_ = std::move(drag);
    constexpr std::uint32_t interval = 100;
    setTimer(window, timer, interval);
    repaint();
}

// Nothing has happened.
void UserInput::letGo() {
    killTimer(static_cast<WindowHandle>(instance().window), timer);
    control_.view().pressedButton = pressedButton_ = nullptr;
    if (const std::unique_ptr<Drag> drag = std::exchange(drag_, nullptr)) drag->cancel();
    repaint();
}

void UserInput::press(const RVButtonGob& button, std::int32_t row) {
    lastButton_ = {button.name, row};
    rvButtonAction(instance(), button, row);
}

LResult UserInput::press(Point at) {
    RVInstance& instance = this->instance();
    wheelRest_ = 0;
    pressedAt_ = at;
    // Nobody else wants to hear of what lies beside the report.
    if (auto frame = dragFrame(control_, at)) {
        hold(std::move(frame));
        return 0;
    }
    const bool isPreview = instance.print.preview;
    if (!isPreview) {
        if (openTreeNodeAt(control_.view(), at)) {
            control_.placeEditor();
            return 0;
        }
        const std::int32_t row = rvHitTestRowColumn(control_.view(), at).row;
        if (row > instance.table->lastVisibleRow) at.y += bringIntoView(control_, row);
    }
    if (tellOfMouse(RVNotifyCode::Clicked, at) != 0) return 1;

    if (pressButton(at) || isPreview) return 0;
    if (auto drag = dragObject(control_, at)) {
        const bool isClick = drag->isClickToo();
        hold(std::move(drag));
        if (!isClick) return 1;
    }
    const bool isEdited = [&] {
        const FlagRaised pressing(instance, isPressing_);
        return enterCellAt(at);
    }();
    if (!isEdited) {
        dropDown_.close();
        if (selectTreeNodeAt(control_.view(), at)) control_.placeEditor();
    } else if (instance.tree && instance.tree->state.selected(instance)) {
        instance.tree->state.select(instance, {});
        repaint();
    }
    if (drag_) return 1;
    auto cells = isEdited ? nullptr : dragCells(control_, at);
    if (!cells && !control_.view().selectedCells.isEmpty()) control_.SelectCells(u"");
    if (instance.windowStyle & controlIsPassive)
        hold(dragRows(control_, at));
    else if (cells)
        hold(std::move(cells));
    return 0;
}

// False where there is none. It acts when it is let go.
bool UserInput::pressButton(Point at) {
    const HitPlace place = placeAt(at);
    if (!place.gob || place.gob->kind() != RVGobKind::Button) return false;
    const bool isHeld = place.gob->moveable || place.gob->resizeable;
    hold(isHeld ? dragObject(control_, at) : nullptr);
    control_.view().pressedButton = pressedButton_ = place.gob;
    control_.view().pressedRow = pressedRow_ = place.row;
    return true;
}

// False where the press doesn't lead into a cell.
bool UserInput::enterCellAt(Point at) {
    RVInstance& instance = this->instance();
    ReportView& view = control_.view();
    const EditCell current = currentCell(instance);
    const auto cell = rvHitTestItem(view, at, {current.row, static_cast<RVColumnGob*>(current.object)});
    const std::int32_t row = cell ? cell->row : rvHitTestRowColumn(view, at).row;
    RVColumnGob* object = cell ? cell->column : nullptr;
    if (cell && !view.selectedCells.isEmpty()) control_.SelectCells(u"");
    const Pane pane = paneAt(view, at.x);
    if (cell && pane != std::exchange(view.editedPane, pane)) repaint();
    const bool isCurrent = row == current.row && (!cell || object == current.object);
    const bool wasOpen = isCurrent && control_.editor().isOpen();  // and hears of the press itself
    if (row >= 0 && !isCurrent) {
        const int column = cell ? object->column : 0;
        const bool moved =
            rvAcceptText(instance) &&
            // Beside the cells only the row is chosen.
            (cell ? rvSetEditCell(instance, row, column, object) : rvSetCurrentRow(instance, row));
        if (!moved) {
            control_.takeFocus();
            return true;
        }
    }
    control_.takeFocus();
    const RVColumnGob* entered = currentColumn();
    if (!cell || !entered || entered != object || currentDataRow(instance) != row) return false;
    if (!wasOpen && control_.editor().pressButton(at)) return true;
    clickCell(*entered, at);
    return true;
}

void UserInput::clickCell(const RVColumnGob& column, Point at) {
    RVInstance& instance = this->instance();
    if (instance.readOnly) return;
    const ReportView& view = control_.view();
    const auto cell = rvObjectRowRect(view, column, currentDataRow(instance), paneAt(view, at.x));
    switch (styleOf(column)) {
        case RVEditStyleKind::CheckBox:
            return toggle(column);
        case RVEditStyleKind::DropDownList:
        case RVEditStyleKind::DropDownReport: {
            const DropDownStyle style = dropDownStyle(column);
            const bool isSort = isSortCell(instance, currentDataRow(instance));
            if (!cell || (style.showList && !isSort)) return;
            const ArrowButton arrow = arrowButton(RVPaintAccentHelper(instance), column, *cell);
            if (isSort || !style.allowEdit || arrow.outer.contains(at))
                dropDown_.isOpen() ? dropDown_.close() : dropDown_.open();
            return;
        }
        case RVEditStyleKind::RadioButtons: {
            const CellChoices choices = choicesOf(instance, column);
            const int count = static_cast<int>(instance.table->codeTable(column.column).entries().size());
            if (!cell || count < 2) return;
            const RadioButtonGrid grid(column, *cell, count);
            if (!grid.isEmpty()) chooseEntry(instance, choices, grid.at(at));
            return;
        }
        default:
            return;
    }
}

void UserInput::lightUp(const HotItem& item) {
    HotItem& hot = control_.view().hot;
    if (item == hot) return;
    const auto window = static_cast<WindowHandle>(instance().window);
    for (const Rect& place : {hot.place, item.place})
        if (!place.isEmpty()) invalidateRect(window, place, Erase::No);
    hot = item;
}

LResult UserInput::move(Point at) {
    const LResult answer = tellOfMouse(RVNotifyCode::MouseMoved, at);
    if (!drag_ && !instance().print.preview) {
        lightUp(hotItemAt(control_.view(), at));
        trackMouseLeave(static_cast<WindowHandle>(instance().window));
    }
    if (pressedButton_) {
        // It looks released while the mouse is beside it.
        const HitPlace place = placeAt(at);
        const RVGob* shown =
            place.gob == pressedButton_ && place.row == pressedRow_ ? pressedButton_ : nullptr;
        if (shown != std::exchange(control_.view().pressedButton, shown)) repaint();
    }
    if (drag_) {
        drag_->moveTo(at);
        repaint();
    }
    return answer;
}

LResult UserInput::release(Point at) {
    RVInstance& instance = this->instance();
    std::unique_ptr<Drag> drag = std::exchange(drag_, nullptr);
    const bool isDragged = drag && at != pressedAt_;
    const RVGob* pressed = std::exchange(pressedButton_, nullptr);
    control_.view().pressedButton = nullptr;
    const std::uint32_t id = instance.id;
    if (captureWindow() == static_cast<WindowHandle>(instance.window)) releaseCapture();
    if (!findInstance(id)) throw InstanceGone{id};
    if (pressed || drag) repaint();
    if (pressed && !isDragged) {
        const HitPlace place = placeAt(at);
        if (place.gob == pressed && place.row == pressedRow_ &&
            (!instance.print.preview || instance.print.previewButtons))
            press(static_cast<const RVButtonGob&>(*place.gob), place.row);
    }
    const LResult answer = tellOfMouse(RVNotifyCode::LeftButtonUp, at);
    if (!drag) return answer;
    const bool isList = instance.windowStyle & controlIsPassive;
    if (answer == 0 && (isDragged || isList))
        drag->finish(at);
    else
        drag->cancel();
    return answer;
}

// The second press of a button or a check box counts like the first.
LResult UserInput::doubleClick(Point at) {
    if (tellOfMouse(RVNotifyCode::DoubleClicked, at) != 0) return 1;
    pressedAt_ = at;
    if (pressButton(at) || instance().print.preview || editDocument(at)) return 0;
    const CellPlace place = rvHitTestRowColumn(control_.view(), at);
    const RVColumnGob* column = currentColumn();
    if (column && place.column == column && place.row == currentDataRow(instance())) clickCell(*column, at);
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

// --- Values that are chosen, not typed

void UserInput::toggle(const RVColumnGob& column) {
    const CheckBoxStyle& style = column.checkBox;
    const std::u16string value = storedText(instance(), column, currentDataRow(instance()));
    auto is = [&](const std::u16string& state) {
        return equalCaseBlind(value, state.empty() ? u"null!" : state);
    };
    const std::u16string& next = is(style.on)                            ? style.off
                                 : is(style.off) && !style.other.empty() ? style.other
                                                                         : style.on;
    putIntoItem(instance(), next.empty() ? u"null!" : next);
}

bool UserInput::stepThroughList(const RVColumnGob& column, int step) {
    CellChoices choices = choicesOf(instance(), column);
    if (choices.entries.empty()) return false;
    if (instance().editing.changed) {  // on from what was typed
        const std::u16string typed = instance().editing.typedText.value_or(u"");
        const auto shown = std::ranges::find(choices.entries, typed, &DropDownReport::Choice::display);
        if (shown != choices.entries.end())
            choices.chosen = static_cast<int>(shown - choices.entries.begin());
    }
    const int entry = choices.chosen < 0 ? 0 : choices.chosen + step;
    if (entry < 0 || entry >= static_cast<int>(choices.entries.size())) return true;
    dropDown_.mark(entry);
    chooseEntry(instance(), choices, entry);
    return true;
}

// --- Scrolling

void UserInput::wheel(int distance) {
    RVInstance& instance = this->instance();
    if (dropDown_.isOpen()) return dropDown_.wheel(distance);
    if (keyIsDown(VK_CONTROL)) {
        const bool isPreview = instance.print.preview;
        const int zoom = (isPreview ? instance.print.previewZoom : instance.zoom) + (distance > 0 ? 10 : -10);
        if (zoom > 0)
            rvModify(instance,
                     (isPreview ? u"rowvane.print.preview.zoom=" : u"rowvane.zoom=") + numberText(zoom));
        return;
    }
    wheelRest_ += distance;
    const int notches = wheelRest_ / wheelNotch;
    wheelRest_ %= wheelNotch;
    // Where fewer rows fit than a notch turns, it goes by the page.
    const bool byPage =
        !control_.preview() && (instance.scrollsByPage || control_.rowsThatFit() <= linesPerNotch);
    const int steps = std::abs(notches) * (byPage ? 1 : linesPerNotch);
    const int code = notches > 0 ? (byPage ? SB_PAGEUP : SB_LINEUP) : (byPage ? SB_PAGEDOWN : SB_LINEDOWN);
    for (int step = 0; step < steps; ++step) scrollBar(WM_VSCROLL, Pane::Left, code, 0);
}

void UserInput::scrollBar(unsigned message, Pane pane, int code, int thumb) {
    dropDown_.hide();
    if (message == WM_HSCROLL)
        scrollAcross(control_, pane, code, thumb);
    else
        scrollDown(control_, code, thumb);
    control_.placeEditor();
}

}  // namespace rowvane
