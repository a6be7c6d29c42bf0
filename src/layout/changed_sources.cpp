#include <algorithm>
#include <functional>
#include <set>

#include "core/definition/modify.h"
#include "core/instance.h"
#include "core/missing_rows.h"
#include "core/rows/table_block.h"
#include "data/arrange.h"
#include "data/editing/drop_down_report.h"
#include "data/exchange/sharing.h"
#include "data/report_sources.h"
#include "data/transaction.h"
#include "expr/field_reference.h"
#include "expr/node.h"
#include "layout/nested_report.h"
#include "objects/column_gob.h"
#include "objects/report_gob.h"

namespace rowvane {

namespace {

// Determines whether expressions read the lists of certain columns, directly or through computed fields.
class AsksForLists {
 public:
    AsksForLists(const RVInstance& control, const std::set<int>& columns)
        : control_(control), columns_(columns) {}

    bool operator()(const RVAttribute& value) { return value && asks(*value); }
    bool operator()(const SortKey& key) { return asks(*key.expression); }

 private:
    bool asks(const RVExprRoot& value) {
        if (!value.tree || !seen_.insert(&value).second) return false;
        bool found = false;
        visitNodes(*value.tree, [&](const RVExprNode& node) {
            if (node.opcode == RVExprOpcode::LookupDisplay) found |= columns_.contains(node[0].column);
            if (infoOf(node.opcode).layout == NodeLayout::Computed)
                if (const RVExprRoot* field = node.field().find(control_)) found |= asks(*field);
            return !found;
        });
        return found;
    }

    const RVInstance& control_;
    const std::set<int>& columns_;
    std::set<const RVExprRoot*> seen_;
};

bool isArrangedBy(const RVInstance& control, const std::set<int>& columns) {
    AsksForLists asks(control, columns);
    const RVTableSource& source = control.table->source;
    return asks(source.filter) || std::ranges::any_of(source.sort, std::ref(asks)) ||
           std::ranges::any_of(control.groups, [&](const auto& group) {
               return std::ranges::any_of(group->by, std::ref(asks)) ||
                      std::ranges::any_of(group->sort, std::ref(asks));
           });
}

}  // namespace

bool sourcesChanged(RVInstance& control) {
    if (MissingRows* missing = MissingRows::of(control)) missing->beginAnew();
    return retryMissingRows(control);
}

bool retryMissingRows(RVInstance& control) {
    std::set<int> columns;
    bool hasOthers = false;
    for (const RVBand* band : control.bands())
        for (auto& object : band->objects()) {
            if (object->kind() == RVGobKind::Column) {
                auto& column = static_cast<RVColumnGob&>(*object);
                if (column.dropDownRows && column.dropDownRows->lookAgain(control))
                    columns.insert(column.column);
            }
            if (object->kind() == RVGobKind::Report)
                if (auto& nested = static_cast<RVReportGob&>(*object).child) hasOthers |= nested->lookAgain();
        }
    if (columns.empty() && !hasOthers) return false;

    control.table->log.everythingChanged();  // values that were computed from the lists are outdated
    if (control.running && !isRetrieving(control) && isArrangedBy(control, columns)) {
        control.table->source.filterChanged = true;
        arrangeRows(control);
    }
    RVSyntaxContext context(control, {}, RVSyntaxContext::Mode::Modify);
    context.effects = Effect::Repaint | Effect::Relayout | Effect::RowHeights;
    applyEffects(context);
    return true;
}

}  // namespace rowvane
