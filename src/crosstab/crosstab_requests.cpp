#include "crosstab/crosstab_requests.h"

#include <utility>

#include "core/definition/describe.h"
#include "core/definition/modify.h"
#include "core/rows/table_block.h"
#include "crosstab/crosstab_definition.h"
#include "crosstab/crosstab_root.h"
#include "data/arrange.h"
#include "data/exchange/sharing.h"

namespace rowvane {

namespace {

// Returns the definition to which requests apply, or null if they apply to the report itself.
RVInstance* definitionOf(const RVInstance& instance) {
    const RVCrosstabRV* root = crosstabRoot(instance);
    return root && !root->staticMode ? root->definition.get() : nullptr;
}

}  // namespace

std::u16string describeReport(RVInstance& instance, std::u16string_view request) {
    return describeProperties(instance, definitionOf(instance), request);
}

std::u16string modifyReport(RVInstance& instance, std::u16string_view statements) {
    return modifyProperties(instance, definitionOf(instance), statements);
}

std::u16string staticDefinition(RVInstance& crosstab) {
    if (crosstab.table->rowCount() == 0 || crosstab.table->source.crosstabData.empty()) return {};
    const bool isDynamic = std::exchange(crosstab.crosstabDynamic, false);
    std::u16string definition = describeProperties(crosstab, u"rowvane.syntax");
    crosstab.crosstabDynamic = isDynamic;
    return definition;
}

void definitionChanged(RVInstance& crosstab) {
    if (crosstab.table->transaction.fetching) return;  // the columns are generated after the retrieve
    RVCrosstabRV* root = crosstabRoot(crosstab);
    if (!root) return;
    if (!root->source) return followLists(*root);
    std::vector<RVCrosstabRV::Headers> columns = std::exchange(root->columns, {});
    stopSharing(crosstab);
    crosstab.table->data().clear();
    calculateCrosstab(*root, std::move(columns));
    arrangeRows(crosstab);
}

}  // namespace rowvane
