#include "core/control_view.h"
#include "core/definition/modify.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/arrange.h"
#include "data/editing/accept_text.h"
#include "data/editing/current_cell.h"
#include "expr/depends.h"
#include "layout/report_root.h"
#include "layout/report_width.h"

namespace rowvane {

namespace {

// Moves the user out of the current cell if its object was removed or can't be edited any more. Accepts the
// pending edit first, which notifies the host program. An invalid text is discarded.
void leaveClosedCell(RVSyntaxContext& context) {
    RVInstance& instance = context.instance;
    const RVTableBlock& table = *instance.table;
    if (table.currentColumn == 0 || table.currentRow < 0) return;
    if (!instance.editing.changed) {
        stayInOpenCell(instance);
        return;
    }
    context.afterwards.insert(context.afterwards.begin(), [&instance] {
        if (!instance.readOnly && openCellOfColumn(instance, currentCell(instance))) return;
        acceptText(instance);
        if (instance.table->currentColumn != 0) stayInOpenCell(instance);
    });
}

}  // namespace

void applyEffects(RVSyntaxContext& context) {
    RVInstance& instance = context.instance;
    leaveClosedCell(context);
    if (has(context.effects, Effect::Relayout)) ++instance.scaleGeneration;
    if (has(context.effects, Effect::ReportWidth)) rvReportComputeWidth(instance);
    constexpr Effect ofGrids = Effect::ReportWidth | Effect::GridColumnOrder | Effect::GridResort;
    if (instance.running && has(context.effects, ofGrids))
        arrangeGrid(instance, context.created ? RVGridColumnOrder::Objects::AttachAnew
                                              : RVGridColumnOrder::Objects::KeepTheirColumn);
    else if (instance.running && has(context.effects, Effect::GridLayout))
        findGridColumns(instance);
    if (has(context.effects, Effect::Groups)) rvGroupsRecalc(instance);
    notifyViews(instance, [&](ControlView& view) { view.definitionChanged(context.effects); });
    // Outer reports have to be laid out again, too.
    for (RVInstance* outer = instance.parent; outer; outer = outer->parent) {
        ++outer->scaleGeneration;
        if (outer->view) outer->view->definitionChanged(Effect::Relayout);
    }
}

void rvObjectInvalidateRow(RVInstance& instance, RVGob& object, int row) {
    notifyViews(instance, [&](ControlView& view) { view.objectChanged(object, row); });
}

}  // namespace rowvane
