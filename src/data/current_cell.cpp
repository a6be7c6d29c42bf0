#include "data/current_cell.h"

#include <algorithm>
#include <utility>

#include "core/control_view.h"
#include "core/instance.h"
#include "core/notify.h"
#include "core/table_block.h"
#include "data/accept_text.h"

namespace rowvane {

namespace {

int rowInDetail(const RVInstance& instance, int row) {
    return row < 0 ? 0 : row % std::max(instance.rowsPerDetail, 1);
}

void place(RVInstance& instance, int row, int column) {
    RVTableBlock& table = *instance.table;
    if (instance.view) instance.view->currentCellChanges();
    table.currentRowInDetail = rowInDetail(instance, row);
    table.currentRow = row - table.currentRowInDetail;
    table.currentColumn = column;
    if (instance.view) instance.view->currentCellChanges();
}

}  // namespace

void renumberCurrentRow(RVInstance& instance, int row) {
    place(instance, row, row < 0 ? 0 : instance.table->currentColumn);
}

bool rvSetCurrentRow(RVInstance& instance, int row) {
    RVTableBlock& table = *instance.table;
    const int before = table.currentRow + table.currentRowInDetail;
    if (row == before) return true;
    NotifyWords& notify = instance.owner.notify;
    notify.words[0] = before + 1;
    notify.words[1] = row + 1;
    if (notifyOwner(instance, RVNotifyCode::RowFocusChanging) != 0 || row >= table.rowCount()) return false;
    renumberCurrentRow(instance, row);
    if (table.currentColumn != 0) table.currentColumn = columnStillOpen(instance);
    // Not to an owner that goes on from there itself.
    if (std::exchange(instance.editing.tellsRowChanged, true)) return true;
    notify.words[0] = row + 1;
    notifyOwner(instance, RVNotifyCode::RowFocusChanged);
    instance.editing.tellsRowChanged = false;
    return true;
}

bool rvSetEditCell(RVInstance& instance, int row, int column) {
    RVTableBlock& table = *instance.table;
    if (row >= table.rowCount()) row = -1;
    const int rowBefore = table.currentRow + table.currentRowInDetail, columnBefore = table.currentColumn;
    if (row >= 0) {
        column = enterableColumn(instance, column, rowInDetail(instance, row));
        const auto open = column == 0 ? std::nullopt : openCell(instance, {row, column}, TabWay::HereOrNext);
        row = open ? open->row : row;
        column = open ? open->column : 0;
    }
    const bool agreed = rvSetCurrentRow(instance, row);
    if (agreed && row >= 0 && row < table.rowCount()) {
        place(instance, row, column);
        if (column != 0 && (row != rowBefore || column != columnBefore)) {
            instance.owner.notify.words[0] = row + 1;
            instance.owner.notify.object = instance.findColumnObject(column);
            instance.owner.notify.words[2] = column;
            notifyOwner(instance, RVNotifyCode::ItemFocusChanged);
        }
    }
    rvCurrentEditReload(instance);
    return agreed;
}

}  // namespace rowvane
