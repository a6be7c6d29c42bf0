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
#include "objects/compute_gob.h"
#include "objects/crosstab_gob.h"
#include "objects/shared_attributes.h"
#include "syntaxgen/database_notes.h"
#include "syntaxgen/syntax_generator.h"

namespace rowvane {

namespace {

// Copies the properties that columns and totals have in common.
template <typename Object>
void takeLook(const RVColumnGob& from, Object& to, RVInstance& layout) {
    // Compile expressions again, because the layout may not have the columns that they use.
    const auto compiled = [&](const RVAttribute& value) {
        return value && value->tree ? compileAgain(layout, *value, value->source) : value;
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
}

void takeEditStyle(const RVColumnGob& from, RVColumnGob& to) {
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

// Returns the first column with the same kind of values as the expression, or 0. Columns that are only
// counted are ignored, because a number doesn't look like the values that were counted.
int columnBehind(const RVTableBlock& source, const RVExprRoot& value) {
    int found = 0;
    visitNodes(*value.tree, [&](const RVExprNode& node) {
        if (infoOf(node.opcode).layout == NodeLayout::Column && found == 0 &&
            canHold(source.column(node.column).type, value))
            found = node.column;
        return generalForm(node.opcode).opcode != RVExprOpcode::Count;
    });
    return found;
}

// Returns the maximum number of decimals that the values of an expression can have.
int decimalsOf(const RVTableBlock& source, const RVExprNode& node) {
    const auto most = [&] {
        int decimals = 0;
        for (const RVExprNode& operand : node.operands)
            if (operand) decimals = std::max(decimals, decimalsOf(source, operand));
        return decimals;
    };
    if (infoOf(node.opcode).layout == NodeLayout::Column) {
        const RVColumnDef& column = source.column(node.column);
        return column.type == RVColumnType::Decimal ? column.length : 0;
    }
    switch (generalForm(node.opcode).opcode) {
        case RVExprOpcode::Multiply:
            return std::min(decimalsOf(source, node[0]) + decimalsOf(source, node[1]), Decimal::mostDecimals);
        case RVExprOpcode::Add:
        case RVExprOpcode::Subtract:
        case RVExprOpcode::Negate:
        case RVExprOpcode::Sum:
        case RVExprOpcode::Min:
        case RVExprOpcode::Max:
        case RVExprOpcode::First:
        case RVExprOpcode::Last:
            return most();
        default:
            return Decimal::mostDecimals;  // such as averages
    }
}

// Returns true if the values come from a column that contains dates without a time.
bool holdsDays(const RVTableBlock& source, const RVExprNode& node) {
    if (infoOf(node.opcode).layout == NodeLayout::Column)
        return source.column(node.column).type == RVColumnType::Date;
    constexpr RVExprOpcode choices[] = {RVExprOpcode::Min, RVExprOpcode::Max, RVExprOpcode::First,
                                        RVExprOpcode::Last};
    return std::ranges::count(choices, generalForm(node.opcode).opcode) > 0 && node.has(0) &&
           holdsDays(source, node[0]);
}

}  // namespace

std::vector<ColumnModel> columnModels(const RVCrosstabRV& root, const CrossTable& table,
                                      const RVInstance* former, const CrosstabLists& formerLists) {
    struct Known {
        std::u16string expression;
        int column, source;
    };
    std::vector<Known> known;
    if (former) {
        std::vector<std::u16string> expressions = splitList(formerLists.rows);
        std::ranges::move(splitList(formerLists.values), std::back_inserter(expressions));
        for (std::u16string& expression : expressions) {
            const int column = static_cast<int>(known.size()) + 1;
            if (column > former->table->columnCount()) break;
            const RVAttribute value = rvExprCompile(*root.source, expression, RootKind::Any, Split::Whole);
            known.push_back(
                {std::move(expression), column, value ? columnBehind(*root.source->table, *value) : 0});
        }
    }
    const std::vector<int> columns =
        root.madeFrom ? retrievedColumns(*root.madeFrom->table) : std::vector<int>();
    std::vector<ColumnModel> models;
    for (const auto* expressions : {&table.rowValues, &table.values})
        for (const RVAttribute& value : *expressions) {
            const int source = columnBehind(*root.source->table, *value);
            auto model = std::ranges::find(known, value->source, &Known::expression);
            if (model == known.end() && source > 0) model = std::ranges::find(known, source, &Known::source);
            if (model != known.end())
                models.push_back({former, model->column, source});
            else if (source > 0 && source <= std::ssize(columns))
                models.push_back({root.madeFrom, columns[static_cast<std::size_t>(source) - 1], source});
            else
                models.push_back({.source = source});
        }
    return models;
}

std::vector<LayoutColumn> layoutColumns(const RVCrosstabRV& root, const CrossTable& table,
                                        const std::vector<ColumnModel>& models) {
    const RVTableBlock& source = *root.source->table;
    const std::shared_ptr<Database> database = root.instance.table->transaction.bound;
    std::vector<DbColumn> results;
    if (database && std::ranges::any_of(models, [](const ColumnModel& model) { return !model.report; }))
        if (auto described = describeSelect(root.instance.table->source, *database))
            results = std::move(*described);

    std::vector<LayoutColumn> columns;
    for (const auto* expressions : {&table.rowValues, &table.values})
        for (const RVAttribute& value : *expressions) {
            LayoutColumn column;
            RVColumnDef& definition = column.definition;
            definition.type = holdsDays(source, *value->tree) ? RVColumnType::Date : valueTypeOf(*value);
            if (definition.type == RVColumnType::Char) definition.length = undeclaredLength;
            if (definition.type == RVColumnType::Decimal)
                definition.length = decimalsOf(source, *value->tree);
            const ColumnModel& model = models[columns.size()];
            if (model.report) {
                const RVColumnGob* object = findColumnObject(*model.report, model.column);
                if (object && object->format) column.format = object->format->source;
                definition.values = model.report->table->column(model.column).values;
            } else if (model.source > 0 && model.source <= std::ssize(results)) {
                ResultColumn noted;
                RVColumnDef own = definition;
                followNotes(*database, results[static_cast<std::size_t>(model.source) - 1], false, own,
                            noted);
                column.format = std::move(noted.format);
                column.attributes = std::move(noted.attributes);
                column.heading = std::move(noted.heading);
                column.characters = noted.characters;
                definition.values = std::move(own.values);
            }
            columns.push_back(std::move(column));
        }
    constexpr std::size_t readable = 40;  // longer headings are truncated
    std::vector<std::u16string>& longest = columns.back().over;
    for (const CrossTable::Group& group : table.groups) {
        longest.resize(group.headers.size());
        for (std::size_t level = 0; level < longest.size(); ++level)
            if (group.headers[level].size() > longest[level].size())
                longest[level] = group.headers[level].substr(0, readable);
    }
    return columns;
}

void takeLooks(const std::vector<ColumnModel>& models, RVInstance& layout) {
    const int rows = static_cast<int>(splitList(listsOf(*findCrosstab(layout)).rows).size());
    const auto modelOf = [&](int column) -> const RVColumnGob* {
        if (column < 1 || column > std::ssize(models)) return nullptr;
        const ColumnModel& model = models[static_cast<std::size_t>(column) - 1];
        return model.report ? findColumnObject(*model.report, model.column) : nullptr;
    };
    for (const RVBand* band : layout.bands())
        for (auto& object : band->objects()) {
            if (object->kind() == RVGobKind::Column) {
                auto& column = static_cast<RVColumnGob&>(*object);
                if (const RVColumnGob* model = modelOf(column.column)) {
                    takeLook(*model, column, layout);
                    takeEditStyle(*model, column);
                }
            }
            if (object->kind() != RVGobKind::Compute) continue;
            auto& total = static_cast<RVComputeGob&>(*object);
            int column = 0;
            visitNodes(*total.expression->tree, [&](const RVExprNode& node) {
                const NodeLayout form = infoOf(node.opcode).layout;
                if (form == NodeLayout::Column) column = node.column;
                if (form == NodeLayout::CrosstabValue || form == NodeLayout::CrosstabHeader)
                    column = rows + node.column;
                return column == 0;
            });
            const RVColumnGob* model = column > rows ? modelOf(column) : nullptr;
            if (!model) continue;
            const RVAttribute weight = total.font.weight;
            takeLook(*model, total, layout);
            total.font.weight = weight;
        }
}

}  // namespace rowvane
