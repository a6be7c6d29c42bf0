#include "control/report_root.h"
#include "control/report_view.h"
#include "core/control_view.h"
#include "core/instance.h"
#include "core/modify.h"
#include "data/arrange.h"
#include "expr/depends.h"

namespace rowvane {

void applyEffects(RVSyntaxContext& context) {
    RVInstance& instance = context.instance;
    if (has(context.effects, Effect::Relayout)) ++instance.scaleGeneration;
    if (has(context.effects, Effect::ReportWidth)) rvReportComputeWidth(instance);
    constexpr Effect ofGrids =
        Effect::ReportWidth | Effect::GridLayout | Effect::GridColumnOrder | Effect::GridResort;
    if (instance.running && has(context.effects, ofGrids))
        arrangeGrid(instance, context.created ? RVGridColumnOrder::Objects::AttachAnew
                                              : RVGridColumnOrder::Objects::KeepTheirColumn);
    if (has(context.effects, Effect::Groups)) rvGroupsRecalc(instance);
    if (instance.view) instance.view->definitionChanged(context.effects, context.changedColumns);
}

void rvObjectInvalidateRow(RVInstance& instance, RVGob& object, int row) {
    if (instance.view) instance.view->objectChanged(object, row);
}

}  // namespace rowvane
