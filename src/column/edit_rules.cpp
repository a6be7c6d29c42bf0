#include "data/edit_rules.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "column/column_gob.h"
#include "core/control_styles.h"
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
    rules.criteriaRequired = object->criteriaRequired;
    return rules;
}

bool hasTabStops(const RVInstance& instance) {
    return instance.style != RVPresentationStyle::Label && !(instance.windowStyle & controlIsDropDown) &&
           !instance.holdsReports();
}

namespace {

// 0 for none.
template <typename Condition>
int firstTabStop(const RVInstance& instance, int rowInDetail, Condition fits) {
    const RVColumnGob* first = nullptr;
    if (!hasTabStops(instance)) return 0;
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

namespace {

// For the evaluation row.
bool isOpen(const RVInstance& instance, const RVColumnGob& cell) {
    return (!cell.visible || rvExprEvalIntAttr(instance, cell.visible) != 0) &&
           rvExprEvalIntAttr(instance, cell.protect) == 0 &&
           (!cell.place.width || rvExprEvalIntAttr(instance, cell.place.width) > 0);
}

// Whether a cell is open on some rows only.
bool differsByRow(const RVColumnGob& cell) {
    auto isExpression = [](const RVAttribute& attribute) { return attribute && !attribute->isLiteral(); };
    return isExpression(cell.visible) || isExpression(cell.protect) || isExpression(cell.place.width);
}

std::vector<const RVColumnGob*> tabOrder(const RVInstance& instance) {
    std::vector<const RVColumnGob*> order;
    if (!hasTabStops(instance)) return order;
    for (const auto& object : instance.detail->objects()) {
        if (object->kind() != RVGobKind::Column) continue;
        const auto& cell = static_cast<const RVColumnGob&>(*object);
        if (cell.isTabStop()) order.push_back(&cell);
    }
    std::ranges::stable_sort(order, {}, &RVColumnGob::tabSequence);
    return order;
}

}  // namespace

std::optional<EditCell> openCell(RVInstance& instance, EditCell from, TabWay way) {
    const std::vector<const RVColumnGob*> order = tabOrder(instance);
    const int perLine = std::max(instance.rowsPerDetail, 1), rows = instance.table->rowCount();
    const int count = static_cast<int>(order.size()), step = way == TabWay::Prior ? -1 : 1;
    if (count == 0 || from.row < 0) return std::nullopt;
    int line = from.row - from.row % perLine;
    auto rowOf = [&](const RVColumnGob& cell) { return perLine > 1 ? line + cell.rowInDetail - 1 : line; };
    auto here = std::ranges::find_if(order, [&](const RVColumnGob* cell) {
        return cell->column == from.column && rowOf(*cell) == from.row;
    });
    int place = static_cast<int>(here - order.begin());
    if (place < count)
        place += way == TabWay::HereOrNext ? 0 : step;
    else if (way == TabWay::Prior)
        return std::nullopt;
    else
        place = 0;

    // Where all rows are alike, one line tells about all others.
    int linesLeft = std::ranges::any_of(order, [](auto* cell) { return differsByRow(*cell); }) ? rows : 1;
    const std::int32_t evaluationRow = instance.evaluation.row;
    std::optional<EditCell> found;
    while (!found) {
        if (place < 0 || place >= count) {
            line += step * perLine;
            place = step > 0 ? 0 : count - 1;
            if (linesLeft-- == 0) break;
        }
        if (line < 0 || line >= rows) break;
        const RVColumnGob& cell = *order[static_cast<std::size_t>(place)];
        instance.evaluation.row = rowOf(cell);
        if (instance.evaluation.row < rows && isOpen(instance, cell))
            found = {instance.evaluation.row, cell.column};
        place += step;
    }
    instance.evaluation.row = evaluationRow;
    return found;
}

bool isOpenCell(RVInstance& instance, EditCell cell) {
    const int rowInDetail = cell.row % std::max(instance.rowsPerDetail, 1);
    const std::int32_t evaluationRow = std::exchange(instance.evaluation.row, cell.row);
    const int column = firstTabStop(instance, rowInDetail, [&](const RVColumnGob& object) {
        return object.column == cell.column && isOpen(instance, object);
    });
    instance.evaluation.row = evaluationRow;
    return column != 0;
}

int columnStillOpen(RVInstance& instance) {
    const RVTableBlock& table = *instance.table;
    const std::int32_t evaluationRow =
        std::exchange(instance.evaluation.row, table.currentRow + table.currentRowInDetail);
    int column = firstTabStop(instance, table.currentRowInDetail, [&](const RVColumnGob& cell) {
        return cell.column == table.currentColumn && isOpen(instance, cell);
    });
    if (column == 0)
        column = firstTabStop(instance, table.currentRowInDetail,
                              [&](const RVColumnGob& cell) { return isOpen(instance, cell); });
    instance.evaluation.row = evaluationRow;
    return column;
}

}  // namespace rowvane
