#include "layout/report_root.h"

#include "core/instance.h"
#include "core/library_call.h"
#include "core/rows/table_block.h"
#include "data/editing/cell_text.h"
#include "data/editing/drop_down_report.h"
#include "data/nested_report.h"
#include "objects/column_gob.h"
#include "objects/report_gob.h"
#include "objects/tree_settings.h"

namespace rowvane {

std::optional<std::u16string> RVReportRoot::editValueText() const {
    return typedValueText(instance);
}

bool RVReportRoot::isNodeExpanded(int row, int level) const {
    return instance.tree && instance.tree->state.isExpanded(instance, row, level);
}

void RVReportRoot::forgetObject(const RVGob& object) {
    gridColumns.forget(object);
    // Active code can continue to use the reports in the object, but the host program can't.
    if (object.kind() == RVGobKind::Report) {
        const auto& nested = static_cast<const RVReportGob&>(object).child;
        if (nested && nested->instance()) LibraryCall::withdraw(*nested->instance());
    } else if (object.kind() == RVGobKind::Column) {
        const auto& list = static_cast<const RVColumnGob&>(object).dropDownRows;
        if (list && list->instance()) LibraryCall::withdraw(*list->instance());
    }
}

void arrangeGrid(RVInstance& instance, RVGridColumnOrder::Objects objects) {
    auto* root = dynamic_cast<RVReportRoot*>(instance.root.get());
    // The columns of a crosstab are generated with its first rows. Don't move anything before.
    const bool isWaiting =
        instance.style == RVPresentationStyle::Crosstab && instance.table->columnCount() == 0;
    if (!root || !instance.isGridLike() || isWaiting) return;
    root->gridColumns.arrange(instance, objects);
    root->arrangeTitles();
}

void fitColumnsOnPaper(RVInstance& nested) {
    if (nested.style == RVPresentationStyle::Crosstab)
        arrangeGrid(nested, RVGridColumnOrder::Objects::KeepTheirColumn);
}

void findGridColumns(RVInstance& instance) {
    auto* root = dynamic_cast<RVReportRoot*>(instance.root.get());
    if (root && instance.isGridLike()) root->gridColumns.find(instance);
}

bool hasGridLines(const RVInstance& instance, GridLinesOn where) {
    constexpr int everywhere = 0;
    return instance.isGridLike() &&
           (instance.gridLines == everywhere || instance.gridLines == static_cast<int>(where));
}

}  // namespace rowvane
