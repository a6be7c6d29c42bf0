#include <algorithm>
#include <utility>
#include <vector>

#include "core/control_styles.h"
#include "core/control_view.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/at_row.h"
#include "core/rows/table_block.h"
#include "data/editing/current_cell.h"
#include "data/editing/edit_rules.h"
#include "objects/column_data.h"
#include "objects/column_gob.h"
#include "objects/tree_settings.h"

// The tab order of the cells in a detail band.
namespace rowvane {

bool hasTabStops(const RVInstance& instance) {
    return instance.style != RVPresentationStyle::Label && !(instance.windowStyle & controlIsDropDown) &&
           !instance.holdsReports();
}

namespace {

std::vector<RVColumnGob*> tabOrder(const RVInstance& instance) {
    std::vector<RVColumnGob*> order;
    if (!hasTabStops(instance)) return order;
    for (const auto& object : instance.detail->objects()) {
        if (object->kind() != RVGobKind::Column) continue;
        auto& cell = static_cast<RVColumnGob&>(*object);
        if (cell.isTabStop()) order.push_back(&cell);
    }
    std::ranges::stable_sort(order, {}, &RVColumnGob::tabSequence);
    return order;
}

int rowsPerLine(const RVInstance& instance) {
    return std::max(instance.rowsPerDetail, 1);
}

// Returns the row that a cell shows, in the detail band that contains `row`.
int rowOf(const RVInstance& instance, const RVColumnGob& cell, int row) {
    const int perLine = rowsPerLine(instance);
    return perLine > 1 ? row - row % perLine + cell.rowInDetail - 1 : row;
}

// Returns whether a cell is visible and not protected in the evaluation row.
bool isOpen(const RVInstance& instance, const RVColumnGob& cell) {
    return (!cell.visible || rvExprEvalIntAttr(instance, cell.visible) != 0) &&
           rvExprEvalIntAttr(instance, cell.protect) == 0 &&
           (!cell.place.width || rvExprEvalIntAttr(instance, cell.place.width) > 0);
}

// Returns whether a cell can be open in some rows and closed in others.
bool differsByRow(const RVColumnGob& cell) {
    auto isExpression = [](const RVAttribute& attribute) { return attribute && !attribute->isLiteral(); };
    return isExpression(cell.visible) || isExpression(cell.protect) || isExpression(cell.place.width);
}

}  // namespace

int countTabStops(const RVInstance& instance) {
    return static_cast<int>(tabOrder(instance).size());
}

int nextVisibleRow(const RVInstance& instance, int row, int direction) {
    const RVTableBlock& table = *instance.table;
    if (!instance.view || instance.windowStyle & controlIsDataStore) return row;
    for (;; row += direction) {
        if (instance.tree) row = instance.tree->state.shownRow(instance, row, direction);
        if (table.rowHeights.empty() || row < 0 || row >= table.rowCount()) return row;
        const auto own = table.rowHeights.find(table.row(row)->id);
        if (own == table.rowHeights.end() || own->second > 0) return row;
    }
}

EditCell currentCell(const RVInstance& instance) {
    const int row = currentDataRow(instance), column = instance.table->currentColumn;
    EditCell cell{row, column};
    if (column == 0) return cell;
    const RVGob* chosen = instance.view ? instance.view->currentObject : nullptr;
    for (RVColumnGob* object : tabOrder(instance)) {
        if (object->column != column || rowOf(instance, *object, row) != row) continue;
        if (!cell.object || object == chosen) cell.object = object;
    }
    // The host program can go to cells that the tab key doesn't reach.
    if (!cell.object) cell.object = findColumnObject(instance, column);
    return cell;
}

RVColumnGob* currentColumnObject(const RVInstance& instance) {
    return static_cast<RVColumnGob*>(currentCell(instance).object);
}

int enterableColumn(const RVInstance& instance, int column, int rowInDetail) {
    const std::vector<RVColumnGob*> order = tabOrder(instance);
    const auto found = std::ranges::find_if(order, [&](const RVColumnGob* cell) {
        return (column == 0 || cell->column == column) && rowOf(instance, *cell, rowInDetail) == rowInDetail;
    });
    return found == order.end() ? 0 : (*found)->column;
}

std::optional<EditCell> openCellOfColumn(RVInstance& instance, const EditCell& wanted) {
    std::optional<EditCell> found;
    if (nextVisibleRow(instance, wanted.row, 1) != wanted.row) return found;
    const AtRow at(instance, wanted.row);
    for (RVColumnGob* cell : tabOrder(instance)) {
        if (cell->column != wanted.column || rowOf(instance, *cell, wanted.row) != wanted.row) continue;
        if ((!found || cell == wanted.object) && isOpen(instance, *cell))
            found = {wanted.row, cell->column, cell};
    }
    return found;
}

EditCell endOfLine(const RVInstance& instance, int row, TabWay way) {
    const std::vector<RVColumnGob*> order = tabOrder(instance);
    if (order.empty()) return {row};
    RVColumnGob* cell = way == TabWay::Prior ? order.back() : order.front();
    return {rowOf(instance, *cell, row), cell->column, cell};
}

std::optional<EditCell> openCell(RVInstance& instance, EditCell from, TabWay way) {
    const std::vector<RVColumnGob*> order = tabOrder(instance);
    const int perLine = rowsPerLine(instance), rows = instance.table->rowCount();
    const int count = static_cast<int>(order.size()), step = way == TabWay::Prior ? -1 : 1;
    if (count == 0 || from.row < 0) return std::nullopt;
    int line = from.row - from.row % perLine;
    auto here = std::ranges::find_if(order, [&](const RVColumnGob* cell) {
        return from.object ? cell == from.object
                           : cell->column == from.column && rowOf(instance, *cell, from.row) == from.row;
    });
    int place = static_cast<int>(here - order.begin());
    if (place < count)
        place += way == TabWay::HereOrNext ? 0 : step;
    else if (way == TabWay::Prior)
        return std::nullopt;
    else
        place = 0;

    // If the same cells are open in all rows, it is sufficient to search one more line.
    int linesLeft = std::ranges::any_of(order, [](auto* cell) { return differsByRow(*cell); }) ? rows : 1;
    const AtRow at(instance);
    std::optional<EditCell> found;
    while (!found) {
        if (place < 0 || place >= count) {
            line += step * perLine;
            place = step > 0 ? 0 : count - 1;
            if (linesLeft-- == 0) break;
        }
        if (const int seen = nextVisibleRow(instance, line, step); seen != line) {
            line = seen;
            place = step > 0 ? 0 : count - 1;
        }
        if (line < 0 || line >= rows) break;
        RVColumnGob& cell = *order[static_cast<std::size_t>(place)];
        const int row = rowOf(instance, cell, line);
        at.moveTo(row);
        if (row < rows && isOpen(instance, cell)) found = {row, cell.column, &cell};
        place += step;
    }
    return found;
}

}  // namespace rowvane
