#include "html/page_scope.h"

#include "core/control_view.h"
#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/rows/table_block.h"
#include "data/arrange.h"
#include "data/exchange/sharing.h"
#include "data/report_job.h"
#include "data/retrieve/retrieve.h"
#include "expr/aggregate.h"

namespace rowvane {

RowsOnPage allRowsOf(const RVInstance& instance) {
    return {0, instance.table ? instance.table->rowCount() : 0};
}

void completeRows(RVInstance& instance) {
    const bool isWhole = !instance.table || rowsOwner(instance).table->transaction.fetching;
    if (const Status came = isWhole ? ok() : retrieveRest(instance); !came)
        if (ReportJob* job = ReportJob::of(instance)) job->fail({-1, came.error().text});
    arrangeGroups(instance);
    if (instance.view) instance.view->bringUpToDate();
}

PageScope::State PageScope::stateOf(const RVInstance& instance) {
    return {.pages = instance.evaluation.pages,
            .rowHeight = instance.evaluation.rowHeight,
            .zoom = instance.zoom,
            .preview = instance.print.preview,
            .scalesForDevice = instance.scalesForDevice,
            .firstVisibleRow = instance.table ? instance.table->firstVisibleRow : 0,
            .lastVisibleRow = instance.table ? instance.table->lastVisibleRow : 0};
}

void PageScope::set(RVInstance& instance, const State& state) {
    instance.evaluation.pages = state.pages;
    instance.evaluation.rowHeight = state.rowHeight;
    instance.zoom = state.zoom;
    instance.print.preview = state.preview;
    instance.scalesForDevice = state.scalesForDevice;
    ++instance.scaleGeneration;
    if (!instance.table) return;
    instance.table->firstVisibleRow = state.firstVisibleRow;
    instance.table->lastVisibleRow = state.lastVisibleRow;
}

PageScope::PageScope(RVInstance& instance, RowsOnPage rows, std::int32_t linesOnPage)
    : id_(instance.id), before_(stateOf(instance)), pages_(instance, linesOnPage) {
    set(instance, {.pages = &pages_,
                   .rowHeight = std::nullopt,
                   .zoom = 100,
                   .preview = false,
                   .scalesForDevice = false,
                   .firstVisibleRow = rows.first,
                   .lastVisibleRow = rows.end - 1});
}

PageScope::~PageScope() {
    if (RVInstance* instance = findInstance(id_)) set(*instance, before_);
}

}  // namespace rowvane
