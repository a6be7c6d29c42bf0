#include "crosstab/crosstab_requests.h"

#include "core/describe.h"
#include "core/modify.h"
#include "core/table_block.h"
#include "crosstab/crosstab_root.h"
#include "data/arrange.h"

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
    RVInstance* definition = definitionOf(instance);
    return definition ? rvModifyCrosstab(instance, *definition, statements) : rvModify(instance, statements);
}

void definitionChanged(RVInstance& crosstab) {
    RVCrosstabRV& root = *crosstabRoot(crosstab);
    root.columns.clear();
    crosstab.table->data().clear();
    calculateCrosstab(root);
    arrangeRows(crosstab);
}

}  // namespace rowvane
