#include "crosstab/crosstab_requests.h"

#include <utility>

#include "core/describe.h"
#include "core/modify.h"
#include "core/table_block.h"
#include "crosstab/crosstab_definition.h"
#include "crosstab/crosstab_root.h"
#include "data/arrange.h"
#include "objects/crosstab_gob.h"

namespace rowvane {

namespace {

// Null when the report answers for itself.
RVInstance* definitionOf(const RVInstance& instance) {
    const RVCrosstabRV* root = crosstabRoot(instance);
    return root && !root->staticMode ? root->definition.get() : nullptr;
}

}  // namespace

std::u16string describeReport(RVInstance& instance, std::u16string_view request) {
    RVInstance* definition = definitionOf(instance);
    RVDescribeContext context(definition ? *definition : instance);
    if (definition) context.crosstab = &instance;
    rvDescribe(context, request);
    return std::move(context.output);
}

std::u16string modifyReport(RVInstance& instance, std::u16string_view statements) {
    if (RVInstance* definition = definitionOf(instance))
        return rvModifyCrosstab(instance, *definition, statements);
    const RVCrosstabGob* crosstab = findCrosstab(instance);
    if (!crosstab) return rvModify(instance, statements);

    const RVCrosstabGob before = *crosstab;
    const bool wasDynamic = instance.crosstabDynamic;
    std::u16string error = rvModify(instance, statements);
    RVCrosstabRV* root = crosstabRoot(instance);
    crosstab = findCrosstab(instance);
    if (!root || !crosstab) return error;
    if (!sharesLayout(listsOf(before), listsOf(*crosstab))) root->needsLayout = true;
    const bool hasOtherLists = before.columns != crosstab->columns || before.rows != crosstab->rows ||
                               before.values != crosstab->values;
    if (root->source && (hasOtherLists || wasDynamic != instance.crosstabDynamic))
        definitionChanged(instance);
    return error;
}

std::u16string staticDefinition(RVInstance& crosstab) {
    if (crosstab.table->rowCount() == 0 || crosstab.table->source.crosstabData.empty()) return {};
    const bool isDynamic = std::exchange(crosstab.crosstabDynamic, false);
    std::u16string definition = rvDescribe(crosstab, u"rowvane.syntax");
    crosstab.crosstabDynamic = isDynamic;
    return definition;
}

void definitionChanged(RVInstance& crosstab) {
    if (crosstab.table->transaction.fetching) return;  // the next rows will show it
    RVCrosstabRV& root = *crosstabRoot(crosstab);
    root.columns.clear();
    crosstab.table->data().clear();
    calculateCrosstab(root);
    arrangeRows(crosstab);
}

}  // namespace rowvane
