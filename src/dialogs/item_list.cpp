#include "dialogs/item_list.h"

#include <algorithm>

#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/definition/modify.h"
#include "core/gob.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "data/editing/row_edit.h"
#include "data/row_moves.h"
#include "layout/control_setup.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

// In thousandths of an inch, the unit of these reports.
constexpr int itemHeight = 166, markWidth = 20;
constexpr int primary = static_cast<int>(RVBuffer::Primary);

int thousandths(int pixels, int dotsPerInch) {
    return pixels * 1000 / dotsPerInch;
}

}  // namespace

RVInstance* ItemList::report() const {
    return instanceOfWindow(window_);
}

int ItemList::count() const {
    const RVInstance* list = report();
    return list ? list->table->rowCount() : 0;
}

std::u16string ItemList::text(int item, int column) const {
    std::u16string text;
    if (RVInstance* list = report()) rvItemGetText(*list, {item, column}, text);
    return text;
}

std::vector<std::u16string> ItemList::texts() const {
    std::vector<std::u16string> all;
    for (int item = 1; item <= count(); ++item) all.push_back(text(item));
    return all;
}

void ItemList::setText(int item, std::u16string_view text, int column) {
    if (RVInstance* list = report()) setItemFromText(*list, {item, column}, text);
}

int ItemList::insert(int before, std::u16string_view text) {
    RVInstance* list = report();
    if (!list) return 0;
    const int item = rvTableInsertRow(*list, before > count() ? 0 : before, RVBuffer::Primary);
    setText(item, text);
    return item;
}

void ItemList::remove(int item) {
    if (RVInstance* list = report()) rvTableDeleteRow(*list, item, RVBuffer::Primary);
}

void ItemList::move(int item, int before) {
    RVInstance* list = report();
    if (list && before != item && before != item + 1)
        moveRowRange(*list, {item, item, primary}, *list, before, primary, RowTransfer::Move);
}

void ItemList::highlight(int item, bool on) {
    if (RVInstance* list = report(); list && item >= 1 && item <= count())
        selectRows(*list, item - 1, item, on);
}

int ItemList::clickedItem(int& column) const {
    const RVInstance* list = report();
    if (!list) return 0;
    const RVGob* object = list->findObject(list->owner.text(3));
    column = object ? object->tableColumn() : 0;
    return static_cast<int>(list->owner.words()[2]);
}

void ItemList::handled() {
    if (RVInstance* list = report()) list->owner.answer(1);
}

int ItemList::describedNumber(std::u16string_view property) const {
    return textToLong(describeProperties(*report(), property));
}

std::optional<int> ItemList::placeAt(Point onScreen) const {
    const RVInstance* list = report();
    const Point at = screenToClient(window_, onScreen);
    const Size size = clientSize(window_);
    if (!list || at.x < 0 || at.y < 0 || at.x >= size.width || at.y >= size.height) return std::nullopt;
    if (count() == 0) return 1;
    const int offset = (thousandths(at.y, list->screen.dpiY) + itemHeight / 2) / itemHeight;
    return std::min(describedNumber(u"rowvane.firstrowonpage") + offset,
                    describedNumber(u"rowvane.lastrowonpage") + 1);
}

void ItemList::mark(std::optional<int> before) {
    RVInstance* list = report();
    if (!list) return;
    if (!before) {
        modifyProperties(*list, u"r1.visible=0 r2.visible=0 r3.visible=0");
        return;
    }
    const int lines = count() == 0 ? 0 : *before - describedNumber(u"rowvane.firstrowonpage");
    const int y = lines * itemHeight, width = thousandths(clientSize(window_).width, list->screen.dpiX);
    constexpr int endsAbove = 52;
    const std::u16string ends = numberText(std::max(y - endsAbove, 0));
    modifyProperties(*list, u"r1.visible=1 r2.visible=1 r3.visible=1 r1.width=" + numberText(width) +
                                u" r3.x=" + numberText(width - 2 * markWidth) + u" r1.y=" + numberText(y) +
                                u" r2.y=" + ends + u" r3.y=" + ends);
}

}  // namespace rowvane
