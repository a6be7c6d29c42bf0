#include "paint/column_look.h"

#include "core/control_view.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/accept_text.h"
#include "data/editing/current_cell.h"
#include "layout/borders.h"
#include "objects/column_gob.h"
#include "platform/text/text.h"
#include "rowvane/codes.h"

namespace rowvane {

namespace {

template <typename Work>
int withObject(const RVInstance& instance, int column, Work work) {
    if (column < 1 || column > instance.table->columnCount()) return RV_ERR_COLUMN;
    RVColumnGob* object = findColumnObject(instance, column);
    return object ? work(*object) : RV_ERR_NO_COLUMN_OBJECT;
}

void repaint(RVInstance& instance, RVGob& object) {
    notifyViews(instance, [&](ControlView& view) { view.objectChanged(object, -1); });
}

}  // namespace

int columnBorder(const RVInstance& instance, int column) {
    return withObject(instance, column, [](RVColumnGob& object) { return literalNumber(object.border); });
}

int setColumnBorder(RVInstance& instance, int column, int border) {
    if (border < 0 || border > static_cast<int>(BorderStyle::Raised)) return RV_ERR_HANDLE;
    return withObject(instance, column, [&](RVColumnGob& object) {
        repaint(instance, object);  // the area of the old border
        object.border = rvExprCompile(instance, fromUtf8(std::to_string(border)), RootKind::Measure,
                                      Split::LiteralOrExpression);
        instance.dependencies.reset();
        repaint(instance, object);
        return 0;
    });
}

int setColumnTabOrder(RVInstance& instance, int column, int sequence) {
    if (sequence < 0) return RV_ERR_HANDLE;
    if (instance.style == RVPresentationStyle::Crosstab) return RV_ERR_COLUMN;
    const int answer = withObject(instance, column, [&](RVColumnGob& object) -> int {
        if (object.band->kind() != RVBandKind::Detail) return RV_ERR_COLUMN;
        const int before = object.isTabStop() ? object.tabSequence : 0;
        object.tabSequence = sequence;
        repaint(instance, object);
        // If the column has left the tab order, the user can't stay in it.
        const RVTableBlock& table = *instance.table;
        if (table.currentColumn == column && !object.isTabStop()) {
            acceptText(instance);
            rvSetEditCell(instance, currentDataRow(instance));
        }
        return before;
    });
    return answer == RV_ERR_NO_COLUMN_OBJECT ? int{RV_ERR_FAILED} : answer;
}

}  // namespace rowvane
