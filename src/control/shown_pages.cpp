#include "control/page_preview.h"
#include "core/control_view.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/retrieve/retrieve.h"
#include "expr/page_layout.h"
#include "layout/report_root.h"

namespace rowvane {

namespace {

// Lays out the rows of a data store, or its pages in a preview, because it has no window that does this.
// Keeps the layout until the rows change.
const RVPageLayout* layoutOfStore(RVInstance& instance) {
    auto* root = dynamic_cast<RVReportRoot*>(instance.root.get());
    if (!root || !instance.table || !instance.running) return nullptr;
    groupsOf(instance);
    if (root->storeLayout && root->storeMoment == instance.table->now()) return root->storeLayout.get();
    const bool hasPages = instance.print.preview;
    if (hasPages) rvRetrieveContinue(instance, MoreRows::All);  // to know the last page
    ReportView view(instance);
    const PagesScope pages(instance, hasPages ? view.layout : onePage());
    const Size size{instance.dataStoreWidth, instance.dataStoreHeight};
    if (hasPages) {
        PagePreview(view).layOut(size);
    } else {
        view.size = size;
        view.layOut();
    }
    root->storeMoment = instance.table->now();
    root->storeLayout = std::make_shared<RVLayout>(std::move(view.layout));
    return root->storeLayout.get();
}

}  // namespace

const RVPageLayout* shownPages(RVInstance& instance) {
    if (instance.view) return instance.view->pages();
    return instance.print.preview && !instance.parent ? layoutOfStore(instance) : nullptr;
}

void findShownRows(const RVInstance& shown) {
    if (shown.evaluation.pages) return;
    auto& instance = const_cast<RVInstance&>(shown);
    if (instance.view)
        instance.view->pages();
    else if (!instance.parent)
        layoutOfStore(instance);
}

}  // namespace rowvane
