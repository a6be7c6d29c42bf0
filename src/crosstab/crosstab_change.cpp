#include "crosstab/crosstab_change.h"

#include <algorithm>

#include "core/definition/compile.h"
#include "core/definition/describe_write.h"
#include "core/expression.h"
#include "core/rows/table_block.h"
#include "crosstab/cross_table.h"
#include "crosstab/crosstab_definition.h"
#include "crosstab/crosstab_requests.h"
#include "crosstab/crosstab_root.h"
#include "crosstab/crosstab_source.h"
#include "data/sort.h"
#include "layout/control_setup.h"
#include "objects/crosstab_gob.h"

namespace rowvane {

namespace {

using Expressions = std::vector<std::u16string>;

bool fitsSource(RVInstance& crosstab, std::u16string_view list) {
    if (list.empty()) return false;
    RVCrosstabRV* root = crosstabRoot(crosstab);
    RVInstance* source = root ? sourceColumns(*root) : nullptr;
    return !source || rvExprCompile(*source, list, RootKind::List, Split::Whole);
}

bool sharesAny(const Expressions& now, const Expressions& wanted) {
    return std::ranges::any_of(wanted, [&](auto& text) { return std::ranges::count(now, text) > 0; });
}

}  // namespace

std::optional<CrosstabDifference> compareLists(RVInstance& crosstab, const CrosstabLists& lists) {
    const RVCrosstabGob* own = findCrosstab(crosstab);
    if (!own || !fitsSource(crosstab, lists.columns) || !fitsSource(crosstab, lists.rows) ||
        !fitsSource(crosstab, lists.values))
        return std::nullopt;
    const CrosstabLists now = listsOf(*own);
    const Expressions rows = splitList(now.rows), newRows = splitList(lists.rows);
    const Expressions columns = splitList(now.columns), newColumns = splitList(lists.columns);
    const Expressions values = splitList(now.values), newValues = splitList(lists.values);
    if (!sharesAny(rows, newRows) && !sharesAny(columns, newColumns) && !sharesAny(values, newValues))
        return CrosstabDifference();
    return CrosstabDifference{
        .rows = static_cast<int>(rows.size()),
        .columns = static_cast<int>(columns.size()),
        .values = static_cast<int>(values.size()),
        .rowsChanged = !std::ranges::is_permutation(rows, newRows),  // the order doesn't matter
        .columnsChanged = columns != newColumns,
        .valuesChanged = values != newValues};
}

bool changeLists(RVInstance& crosstab, const CrosstabLists& lists) {
    if (!compareLists(crosstab, lists)) return false;
    std::u16string statements;
    writeQuoted(statements, u"rowvane.crosstab.columns", lists.columns);
    writeQuoted(statements, u"rowvane.crosstab.rows", lists.rows);
    writeQuoted(statements, u"rowvane.crosstab.values", lists.values);
    return modifyReport(crosstab, statements).empty();
}

std::unique_ptr<RVInstance> changedCrosstab(RVInstance& crosstab, const CrosstabLists& lists,
                                            CrosstabColumns columns) {
    const RVCrosstabRV* root = crosstabRoot(crosstab);
    const bool hasRows = root && root->source && root->source->table->rowCount() > 0;
    if (!root || (!hasRows && columns == CrosstabColumns::Stay)) return nullptr;
    std::u16string error;
    auto changed = compileFor(crosstab, describeReport(crosstab, u"rowvane.syntax"), &error);
    if (!changed) return nullptr;
    setUpDataStore(*changed);
    changed->table->transaction.bound = crosstab.table->transaction.bound;
    if (hasRows) {
        RVCrosstabRV& other = *crosstabRoot(*changed);
        other.source = copyOfRows(*root->source);
        changed->crosstabDynamic = true;
        // Generates the current columns, so that the new ones can copy their appearance.
        if (!calculateCrosstab(other)) return nullptr;
    }
    return changeLists(*changed, lists) ? std::move(changed) : nullptr;
}

int compareSourceRows(RVInstance& source, std::u16string_view expression, int first, int second) {
    const RVAttribute key = rvExprCompile(source, expression, RootKind::Any, Split::Whole);
    if (!key) return 0;
    const std::vector<SortKey> keys{{key}};
    const auto stay = [&](int one, int other) {
        std::vector<std::int32_t> rows{one, other};
        sortRowNumbers(source, keys, rows);
        return rows.front() == one;
    };
    if (!stay(first, second)) return 1;
    return stay(second, first) ? 0 : -1;
}

}  // namespace rowvane
