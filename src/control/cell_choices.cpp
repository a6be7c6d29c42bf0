#include "control/cell_choices.h"

#include <algorithm>

#include "core/attributes/code_table.h"
#include "core/attributes/text_value.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/accept_text.h"
#include "data/editing/cell_text.h"
#include "data/editing/current_cell.h"
#include "data/editing/edited_text.h"
#include "data/editing/item.h"
#include "data/editing/item_text.h"
#include "objects/column_gob.h"
#include "paint/cell_buttons.h"
#include "platform/text/text.h"

namespace rowvane {

RVEditStyleKind rvColumnEditStyle(const RVInstance& instance, const RVColumnGob& column, int row) {
    if (isSortCell(instance, row)) return RVEditStyleKind::DropDownList;
    const bool isPlain = hasPlainCriteria(instance, column, row) || !column.isStyleComplete();
    return isPlain ? RVEditStyleKind::Edit : column.editStyle;
}

CellChoices choicesOf(RVInstance& instance, const RVColumnGob& column) {
    CellChoices choices;
    auto add = [&](const std::u16string& display, const std::u16string& data) {
        const bool isKnown = std::ranges::any_of(choices.entries, [&](const auto& entry) {
            return entry.display == display || (!data.empty() && entry.data == data);
        });
        if (!isKnown) choices.entries.push_back({display, data});
    };
    const int row = currentDataRow(instance);
    if (isSortCell(instance, row)) {
        const RVCodeTable ways = waysToSort();
        for (const auto& entry : ways.entries()) add(entry.display, entry.data);
    } else if (column.editStyle == RVEditStyleKind::DropDownReport) {
        choices.entries = DropDownReport::of(column).choices(instance, column);
    } else {
        for (const auto& entry : instance.table->codeTable(column.column).entries())
            add(entry.display, entry.data);
        if (column.editStyle == RVEditStyleKind::DropDownList && column.dropDownList.sorted)
            std::ranges::stable_sort(choices.entries, [](const auto& a, const auto& b) {
                return compareUserOrder(a.display, b.display) < 0;
            });
    }
    const std::u16string value = storedText(instance, column, row);
    const auto chosen = std::ranges::find(choices.entries, value, &DropDownReport::Choice::data);
    if (chosen != choices.entries.end()) choices.chosen = static_cast<int>(chosen - choices.entries.begin());
    return choices;
}

std::optional<std::u16string> choiceByLetters(RVInstance& instance, const RVColumnGob& column,
                                              std::u16string_view typed) {
    const int row = currentDataRow(instance);
    const bool sorts = isSortCell(instance, row);
    if (column.editStyle == RVEditStyleKind::DropDownReport && !sorts) {
        DropDownReport& rows = DropDownReport::of(column);
        const std::optional<std::u16string> shown = rows.selectTyped(instance, column, typed);
        return shown ? std::optional(rows.dataShownAs(*shown, instance, column).value_or(u"null!"))
                     : std::nullopt;
    }
    const RVCodeTable ways = waysToSort();
    const RVCodeTable& codes = sorts ? ways : instance.table->codeTable(column.column);
    const std::u16string value = storedText(instance, column, row);
    const auto chosen = std::ranges::find(codes.entries(), value, &RVCodeTable::Entry::data);
    const int selected =
        chosen == codes.entries().end() ? -1 : static_cast<int>(chosen - codes.entries().begin());
    const int found = codes.findNextPrefix(typed, typed.size() > 1 ? std::max(selected - 1, -1) : selected);
    return found < 0 ? std::nullopt : std::optional(codes.entries()[static_cast<std::size_t>(found)].data);
}

ItemBefore::ItemBefore(const RVInstance& instance) {
    const RVTableBlock& table = *instance.table;
    const RVRowRecord* row = table.row(currentDataRow(instance));
    if (!row || table.currentColumn == 0) return;
    value_ = table.rows().value(*row, table.currentColumn);
    if (const auto* text = std::get_if<std::u16string_view>(&value_)) text_ = *text;
}

void ItemBefore::putBack(RVInstance& instance) const {
    const CellValue before =
        std::holds_alternative<std::u16string_view>(value_) ? CellValue(std::u16string_view(text_)) : value_;
    const int row = currentDataRow(instance), column = instance.table->currentColumn;
    if (const RVRowRecord* record = instance.table->row(row);
        record && column != 0 && !sameValue(instance.table->rows().value(*record, column), before)) {
        const std::u16string shown = editedText(instance, before, row, column);
        if (askOwnerAboutItem(instance, row, column, shown) == OwnerConsent::Given)
            rvItemSetTyped(instance, {row + 1, column}, before);
    }
    rvCurrentEditReload(instance);
}

void putIntoItem(RVInstance& instance, const std::u16string& data) {
    if (instance.readOnly) return;
    instance.editing.changed = true;
    if (!acceptText(instance, data)) instance.editing.changed = false;
    rvCurrentEditReload(instance);
}

void chooseEntry(RVInstance& instance, const CellChoices& choices, int entry) {
    if (entry < 0 || entry >= static_cast<int>(choices.entries.size()) || entry == choices.chosen) return;
    putIntoItem(instance, choices.entries[static_cast<std::size_t>(entry)].data);
}

}  // namespace rowvane
