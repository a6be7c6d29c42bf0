#include "crosstab/column_looks.h"

#include <algorithm>

#include "core/attributes/attribute_table.h"
#include "core/expression.h"
#include "core/rows/table_block.h"
#include "crosstab/cross_table.h"
#include "crosstab/crosstab_definition.h"
#include "data/retrieve/result_columns.h"
#include "expr/node.h"
#include "objects/column_gob.h"
#include "objects/crosstab_gob.h"
#include "objects/shared_attributes.h"

namespace rowvane {

namespace {

void keepLook(const RVColumnGob& from, RVColumnGob& to, RVInstance& definition) {
    // What an expression names may be gone.
    const auto compiled = [&](const RVAttribute& value) {
        if (!value || !value->tree) return value;
        RVAttribute own = rvExprCompile(definition, value->source, value->kind, Split::LiteralOrExpression);
        if (own) own->axis = value->axis;
        return own;
    };
    const auto compileAll = [&](RVAttribute& value, const Attribute&) { value = compiled(value); };
    to.font = from.font;
    forEachExpression(fontAttributes(), &to.font, compileAll);
    to.background = from.background;
    forEachExpression(backgroundAttributes(), &to.background, compileAll);
    to.color = compiled(from.color);
    to.border = compiled(from.border);
    to.alignment = compiled(from.alignment);
    to.format = compiled(from.format);
    to.limit = from.limit;
    to.editName = from.editName;
    to.editStyle = from.editStyle;
    to.edit = from.edit;
    to.dropDownList = from.dropDownList;
    to.checkBox = from.checkBox;
    to.radioButtons = from.radioButtons;
    to.dropDownReport = from.dropDownReport;
    to.editMask = from.editMask;
}

void keepLook(const RVInstance& report, int from, RVInstance& definition, int to) {
    definition.table->column(to).values = report.table->column(from).values;
    const RVColumnGob* object = findColumnObject(report, from);
    RVColumnGob* copy = findColumnObject(definition, to);
    if (object && copy) keepLook(*object, *copy, definition);
}

// The first column with values like those of the expression; 0 for none. `columns` are those that the
// expression knows. How many values there are says nothing of how they look.
int columnBehind(const RVInstance& report, const std::vector<int>& columns, const RVExprRoot& value) {
    int found = 0;
    visitNodes(*value.tree, [&](const RVExprNode& node) {
        if (infoOf(node.opcode).layout == NodeLayout::Column && found == 0) {
            const int column = columns[static_cast<std::size_t>(node.column) - 1];
            if (canHold(report.table->column(column).type, value)) found = column;
        }
        return generalForm(node.opcode).opcode != RVExprOpcode::Count;
    });
    return found;
}

}  // namespace

void keepLooks(const RVInstance& former, RVInstance& definition) {
    const auto expressionsOf = [](const RVInstance& crosstab) {
        const CrosstabLists lists = listsOf(*findCrosstab(crosstab));
        std::vector<std::u16string> all = splitList(lists.rows);
        std::ranges::move(splitList(lists.values), std::back_inserter(all));
        return all;
    };
    const std::vector<std::u16string> before = expressionsOf(former), now = expressionsOf(definition);
    for (std::size_t i = 0; i < now.size(); ++i) {
        const auto found = std::ranges::find(before, now[i]);
        if (found == before.end()) continue;
        const int from = static_cast<int>(found - before.begin()) + 1, to = static_cast<int>(i) + 1;
        if (from > former.table->columnCount()) continue;
        keepLook(former, from, definition, to);
    }
}

void takeLooks(const RVInstance& report, const CrossTable& table, RVInstance& definition) {
    const std::vector<int> columns = retrievedColumns(*report.table);
    int to = 0;
    for (const auto* expressions : {&table.rowValues, &table.values})
        for (const RVAttribute& value : *expressions) {
            const int from = columnBehind(report, columns, *value);
            if (++to; from > 0) keepLook(report, from, definition, to);
        }
}

}  // namespace rowvane
