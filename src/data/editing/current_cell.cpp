#include "data/editing/current_cell.h"

#include <algorithm>
#include <utility>

#include "core/control_view.h"
#include "core/expression.h"
#include "core/gob.h"
#include "core/instance.h"
#include "core/notify.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "data/editing/accept_text.h"

namespace rowvane {

namespace {

bool isHidden(RVInstance& instance, const EditCell& cell) {
    const AtRow at(instance, cell.row);
    return !cell.object || (cell.object->visible && rvExprEvalIntAttr(instance, cell.object->visible) == 0);
}

int rowInDetail(const RVInstance& instance, int row) {
    return row < 0 ? 0 : row % std::max(instance.rowsPerDetail, 1);
}

void place(RVInstance& instance, int row, const EditCell& cell) {
    RVTableBlock& table = *instance.table;
    if (instance.view) instance.view->currentCellChanges();
    table.currentRowInDetail = rowInDetail(instance, row);
    table.currentRow = row - table.currentRowInDetail;
    table.currentColumn = cell.column;
    if (instance.view) {
        instance.view->currentObject = cell.object;
        instance.view->currentCellChanges();
    }
}

}  // namespace

int currentDataRow(const RVInstance& instance) {
    return instance.table->currentRow + instance.table->currentRowInDetail;
}

void renumberCurrentRow(RVInstance& instance, int row) {
    place(instance, row, row < 0 ? EditCell() : currentCell(instance));
}

bool stayInOpenCell(RVInstance& instance) {
    const EditCell before = currentCell(instance);
    auto cell = openCellOfColumn(instance, before);
    // From a protected one to the next, from one that is hidden or gone to the first.
    const EditCell first = endOfLine(instance, before.row, TabWay::Next);
    for (const EditCell& from : {isHidden(instance, before) ? first : before, first}) {
        if (cell || from.column == 0) break;
        cell = openCell(instance, from, TabWay::HereOrNext);
        if (cell && cell->row != before.row) cell.reset();
    }
    instance.table->currentColumn = cell ? cell->column : 0;
    if (instance.view) instance.view->currentObject = cell ? cell->object : nullptr;
    return instance.table->currentColumn == before.column;
}

bool rvSetCurrentRow(RVInstance& instance, int row) {
    RVTableBlock& table = *instance.table;
    const int before = currentDataRow(instance);
    if (row == before) return true;
    NotifyWords& notify = instance.owner.notify;
    notify.words[0] = before + 1;
    notify.words[1] = row + 1;
    if (notifyOwner(instance, RVNotifyCode::RowFocusChanging) != 0 || row >= table.rowCount()) return false;
    renumberCurrentRow(instance, row);
    if (table.currentColumn != 0) stayInOpenCell(instance);
    // Not to an owner that goes on from there itself.
    if (std::exchange(instance.editing.tellsRowChanged, true)) return true;
    notify.words[0] = row + 1;
    notifyOwner(instance, RVNotifyCode::RowFocusChanged);
    instance.editing.tellsRowChanged = false;
    return true;
}

bool rvSetEditCell(RVInstance& instance, int row, int column, RVGob* object) {
    RVTableBlock& table = *instance.table;
    if (row >= table.rowCount()) row = -1;
    const int rowBefore = currentDataRow(instance), columnBefore = table.currentColumn;
    EditCell cell{row};
    if (row >= 0) {
        cell.column = enterableColumn(instance, column, rowInDetail(instance, row));
        cell.object = cell.column == column ? object : nullptr;
        std::optional<EditCell> open;
        if (cell.column != 0) open = openCellOfColumn(instance, cell);
        if (cell.column != 0 && !open) open = openCell(instance, cell, TabWay::HereOrNext);
        cell = open.value_or(EditCell{row});
    }
    const bool agreed = rvSetCurrentRow(instance, cell.row);
    // The owner heard of the row, and may have taken the column away.
    if (cell.column != 0) cell = openCellOfColumn(instance, cell).value_or(EditCell{cell.row});
    if (agreed && cell.row >= 0 && cell.row < table.rowCount()) {
        place(instance, cell.row, cell);
        if (cell.column != 0 && (cell.row != rowBefore || cell.column != columnBefore)) {
            instance.owner.notify.words[0] = cell.row + 1;
            instance.owner.notify.object =
                currentCell(instance).object;  // the owner may have taken the other
            instance.owner.notify.words[2] = cell.column;
            notifyOwner(instance, RVNotifyCode::ItemFocusChanged);
        }
    }
    rvCurrentEditReload(instance);
    return agreed;
}

}  // namespace rowvane
