#include "data/query/search_limits.h"

#include <vector>

#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/edit_rules.h"
#include "data/query/query_criteria.h"
#include "data/query/query_mode.h"
#include "data/query/query_select.h"
#include "platform/values/number_text.h"

namespace rowvane {

namespace {

// One of several conditions. It is narrow if only rows with a given value meet it.
struct Condition {
    bool isAlternative = false, isNarrow = false;
};

// Returns whether each alternative contains a narrow condition. In "a or b and c", the alternatives are "a"
// and "b and c".
bool areNarrow(const std::vector<Condition>& conditions) {
    bool isNarrow = false;
    for (const Condition& condition : conditions) {
        if (condition.isAlternative && &condition != &conditions.front()) {
            if (!isNarrow) return false;
            isNarrow = false;
        }
        isNarrow = isNarrow || condition.isNarrow;
    }
    return isNarrow;
}

bool isLeftOpen(const RVInstance& instance, int required) {
    std::vector<Condition> lines;
    const CriteriaRows rows = criteriaRows(instance);
    for (int row = rows.first; row < rows.end; ++row) {
        std::vector<Condition> cells;
        for (int column = 1; column <= instance.table->columnCount(); ++column) {
            const auto criterion = soughtAt(instance, column, row);
            if (!criterion) continue;
            if (cells.empty()) lines.push_back({.isAlternative = criterion->logic != u"and"});
            cells.push_back(
                {.isAlternative = criterion->logic == u"or",
                 .isNarrow = column == required && asksForOneValue(instance, *criterion, column)});
        }
        if (!cells.empty()) lines.back().isNarrow = areNarrow(cells);
    }
    return !areNarrow(lines);
}

}  // namespace

bool asksForOneValue(const RVInstance& instance, const RVQueryCriterion& criterion, int column) {
    if (criterion.operation != u"=" || criterion.values.size() != 1) return false;
    // For a number, other text is an expression.
    return !isNumber(instance.table->column(column).type) ||
           shrNumberTextPrepare(criterion.values.front(), NumberForm::Invariant).isValid;
}

int columnLeftOpen(const RVInstance& instance) {
    for (int column = 1; column <= instance.table->columnCount(); ++column)
        if (editRules(instance, column).criteriaRequired && isLeftOpen(instance, column)) return column;
    return 0;
}

}  // namespace rowvane
