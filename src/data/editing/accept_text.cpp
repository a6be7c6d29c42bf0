#include "data/editing/accept_text.h"

#include "core/control_view.h"
#include "core/instance.h"
#include "core/notify.h"
#include "core/rows/table_block.h"
#include "data/editing/cell_text.h"
#include "data/editing/current_cell.h"
#include "data/editing/edit_rules.h"
#include "data/editing/edited_text.h"
#include "data/editing/item.h"
#include "data/editing/item_text.h"
#include "data/exchange/sharing.h"
#include "data/query/query_criteria.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool mayLeave(ItemErrorAnswer answer) {
    return answer == ItemErrorAnswer::RefuseLeave;
}

// A cell that needs a value but has none keeps the user, though nothing was typed.
bool leaveUnchanged(RVInstance& instance, int row, int column, const EditRules& rules) {
    const RVTableBlock& table = *instance.table;
    if (!table.isNull(*table.row(row), column)) return true;
    RVInstance* where = rules.required ? &instance : nullptr;
    // A data store has no cells of its own; another control may stand in this one.
    for (RVInstance* sharer : table.sharers) {
        const RVTableBlock& other = *sharer->table;
        bool here = currentDataRow(*sharer) == row && other.currentColumn == column;
        if (!where && !instance.view && here && editRules(*sharer, column).required) where = sharer;
    }
    if (!where) return true;
    ItemErrorAnswer answer = rvItemError(*where, std::nullopt, row, column, true);
    return answer == ItemErrorAnswer::Accept || mayLeave(answer);
}

// The owner may refuse a text and, still in its handler, do what would accept it. Whether that may leave the
// cell; none when the text isn't refused.
std::optional<bool> refusedMeanwhile(RVInstance& instance, int row, int column) {
    const Owner::Event* asked = instance.owner.running(RVNotifyCode::ItemChanged);
    if (!asked || asked->words[0] != row + 1 || asked->words[3] != column) return std::nullopt;
    if (asked->answer == 1) return false;
    if (asked->answer != 2) return std::nullopt;
    instance.editing.changed = false;
    return true;
}

bool acceptItem(RVInstance& instance, std::optional<std::u16string> text, int row, int column,
                const EditRules& rules) {
    RVTableBlock& table = *instance.table;
    bool wasNull = table.isNull(*table.row(row), column);
    CheckedText checked;
    bool clearsMask =
        rules.isMask && table.column(column).type == RVColumnType::Decimal && text && text->empty();
    if (clearsMask) {
        if (wasNull || rules.required) {
            instance.editing.changed = false;
            return true;
        }
        text.reset();
    } else {
        std::uint32_t moves = table.rowMoves;
        checked = rvItemSetFromText(instance, text, row, column);
        bool becomesNull = !text && !checked.refused && !wasNull && !rules.required;
        if ((!checked.value && !becomesNull) || moves != table.rowMoves) {
            if (checked.mayLeave) instance.editing.changed = false;
            return checked.mayLeave;
        }
    }

    CellValue value = checked.value.value_or(CellValue());
    const RowName name = table.rows().nameAt(row);
    const auto isCellThere = [&] {
        return table.rows().nameAt(row) == name && column <= table.columnCount();
    };
    switch (askOwnerAboutItem(instance, row, column, text.value_or(u""))) {
        case OwnerConsent::Refused:
            if (!isCellThere()) {
                instance.editing.changed = false;
                return true;
            }
            return mayLeave(
                rvItemError(instance, editedText(instance, value, row, column), row, column, false));
        case OwnerConsent::RefusedLeave:
            instance.editing.changed = false;
            return true;
        case OwnerConsent::Given:
            break;
    }
    instance.editing.changed = false;
    rvItemSetTyped(instance, {row + 1, column}, value);
    return true;
}

}  // namespace

bool acceptText(RVInstance& instance, std::optional<std::u16string> text) {
    if (!text && !instance.readOnly && instance.view && !instance.view->finishWriting()) return false;
    RVTableBlock& table = *instance.table;
    int row = currentDataRow(instance), column = table.currentColumn;
    if (instance.readOnly || column == 0 || !table.row(row)) return true;
    if (const auto mayLeave = refusedMeanwhile(instance, row, column)) return *mayLeave;
    if (instance.queryMode) return rvQueryCriteriaValidate(instance, std::move(text), column, row);
    // It doesn't get into another row that stands there now.
    if (!isInCurrentRow(instance)) {
        instance.editing.changed = false;
        return true;
    }
    if (table.row(row)->isDeleted()) return true;

    EditRules rules = editRules(instance, column);
    if (!text && instance.editing.changed && isTypedAsShown(instance)) instance.editing.changed = false;
    if (!instance.editing.changed) return leaveUnchanged(instance, row, column, rules);
    if (!text && instance.root) text = instance.root->editValueText();
    if (text && (equalCaseBlind(*text, u"null!") || (text->empty() && rules.emptyIsNull))) text.reset();
    return acceptItem(instance, std::move(text), row, column, rules);
}

bool acceptAllTexts(RVInstance& instance, int except) {
    bool isAccepted = true;
    forAllThatShow(instance, [&](RVInstance& member) {
        const bool isAsked = !member.queryMode && (except < 0 || currentDataRow(member) != except);
        if (isAccepted && isAsked) isAccepted = acceptText(member);
    });
    stopIfEnded(instance);
    return isAccepted;
}

void rvCurrentEditReload(RVInstance& instance) {
    instance.editing.changed = false;
    if (instance.view && instance.table->currentColumn != 0)
        instance.view->showEditorText(rvCurrentItemGetText(instance));
}

}  // namespace rowvane
