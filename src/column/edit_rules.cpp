#include "data/edit_rules.h"

#include <utility>

#include "column/column_gob.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "data/current_cell.h"

namespace rowvane {

namespace {

EditRules rulesOfStyle(const RVColumnGob& object) {
    switch (object.editStyle) {
        case RVEditStyleKind::Edit: {
            const EditStyle& style = object.edit;
            return {.required = style.required,
                    .emptyIsNull = style.nilIsNull,
                    .onlyCodes = style.validateCode,
                    .format = style.format};
        }
        case RVEditStyleKind::InkEdit:
            return {.required = object.inkEdit.required, .emptyIsNull = object.inkEdit.nilIsNull};
        case RVEditStyleKind::DropDownList:
            return {.required = object.dropDownList.required, .emptyIsNull = object.dropDownList.nilIsNull};
        case RVEditStyleKind::DropDownReport:
            return {.required = object.dropDownReport.required,
                    .emptyIsNull = object.dropDownReport.nilIsNull,
                    .isDropDownReport = true};
        case RVEditStyleKind::EditMask:
            return {.required = object.editMask.required, .isMask = true};
        default:
            return {};
    }
}

}  // namespace

EditRules editRules(const RVInstance& instance, int column) {
    const RVColumnGob* object = findColumnObject(instance, column);
    if (!object) return {};
    EditRules rules = rulesOfStyle(*object);
    rules.displayFormat = object->format;
    rules.criteriaRequired = object->criteriaRequired;
    return rules;
}

namespace {

// 0 for none.
template <typename Condition>
int firstTabStop(const RVInstance& instance, int rowInDetail, Condition fits) {
    const RVColumnGob* first = nullptr;
    for (auto& object : instance.detail->objects()) {
        if (object->kind() != RVGobKind::Column) continue;
        auto& cell = static_cast<const RVColumnGob&>(*object);
        const bool isOnRow = instance.rowsPerDetail < 2 || cell.rowInDetail == rowInDetail + 1;
        if (!isOnRow || !cell.isTabStop() || !fits(cell)) continue;
        if (!first || cell.tabSequence < first->tabSequence) first = &cell;
    }
    return first ? first->column : 0;
}

}  // namespace

int enterableColumn(const RVInstance& instance, int column, int rowInDetail) {
    return firstTabStop(instance, rowInDetail,
                        [=](const RVColumnGob& cell) { return column == 0 || cell.column == column; });
}

int columnStillOpen(RVInstance& instance) {
    const RVTableBlock& table = *instance.table;
    const std::int32_t evaluationRow =
        std::exchange(instance.evaluationRow, table.currentRow + table.currentRowInDetail);
    auto isOpen = [&](const RVColumnGob& cell) {
        return (!cell.visible || rvExprEvalIntAttr(instance, cell.visible) != 0) &&
               rvExprEvalIntAttr(instance, cell.protect) == 0;
    };
    int column = firstTabStop(instance, table.currentRowInDetail, [&](const RVColumnGob& cell) {
        return cell.column == table.currentColumn && isOpen(cell);
    });
    if (column == 0) column = firstTabStop(instance, table.currentRowInDetail, isOpen);
    instance.evaluationRow = evaluationRow;
    return column;
}

}  // namespace rowvane
