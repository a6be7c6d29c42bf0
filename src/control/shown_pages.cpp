#include "control/page_preview.h"
#include "core/control_view.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/retrieve/retrieve.h"
#include "expr/page_layout.h"
#include "layout/report_root.h"

namespace rowvane {

namespace {

// A data store in preview has no window that keeps the sheets of its paper.
const RVPageLayout* pagesOfPaper(RVInstance& instance) {
    auto* root = dynamic_cast<RVReportRoot*>(instance.root.get());
    if (!root || !instance.table || !instance.running) return nullptr;
    if (root->paper && root->paperMoment == instance.table->now()) return root->paper.get();
    rvRetrieveContinue(instance, MoreRows::All);  // the last page is that of the printed report
    ReportView view(instance);
    const PagesScope pages(instance, view.layout);
    PagePreview(view).layOut({instance.dataStoreWidth, instance.dataStoreHeight});
    root->paperMoment = instance.table->now();
    root->paper = std::make_shared<RVLayout>(std::move(view.layout));
    return root->paper.get();
}

}  // namespace

const RVPageLayout* shownPages(RVInstance& instance) {
    if (instance.view) return instance.view->pages();
    return instance.print.preview && !instance.parent ? pagesOfPaper(instance) : nullptr;
}

}  // namespace rowvane
