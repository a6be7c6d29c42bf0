#include <algorithm>

#include "column/column_gob.h"
#include "core/attribute_table.h"
#include "core/compile_finish.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/modify.h"
#include "core/syntax_read.h"
#include "data/arrange.h"
#include "data/query_mode.h"
#include "data/result_columns.h"
#include "data/retrieve.h"
#include "data/sharing.h"
#include "data/table_statement.h"

// Changes of a running report that reach through all of it: other columns, another data source.

namespace rowvane {

namespace {

template <typename Work>
void forEachObject(RVInstance& instance, Work work) {
    std::vector<RVGob*> objects;  // the work may destroy some
    for (RVBand* band : instance.bands())
        for (auto& object : band->objects()) objects.push_back(object.get());
    for (RVGob* object : objects) work(*object);
}

// Against the columns that there are now. False when the expression has no meaning any more; its literal then
// stands alone.
bool compileAgain(RVInstance& instance, RVAttribute& attribute, RootKind kind) {
    if (!attribute || attribute->isLiteral()) return true;
    bool whole = attribute->source.find(u'\t') == attribute->source.npos;
    RVAttribute compiled =
        rvExprCompile(instance, attribute->source, kind, whole ? Split::Whole : Split::LiteralOrExpression);
    bool compiles = compiled != nullptr;
    if (!compiles) {
        compiled = std::make_shared<RVExprRoot>(attribute->kind, attribute->source);
        compiled->literal = attribute->literal;
    }
    compiled->axis = attribute->axis;
    attribute = std::move(compiled);
    return compiles;
}

// Column objects follow the names of their columns; those whose column is gone go as well.
void followColumns(RVSyntaxContext& context, const RVTableBlock& before) {
    const RVTableBlock& table = *context.instance.table;
    forEachObject(context.instance, [&](RVGob& object) {
        int number = object.tableColumn();
        if (number == 0) return;
        int now = number <= before.columnCount() ? table.findColumn(before.column(number).name) : 0;
        if (now == 0)
            destroyObject(context, object);
        else if (object.kind() == RVGobKind::Column)
            static_cast<RVColumnGob&>(object).column = now;
    });
}

bool replaceTable(RVSyntaxContext& context) {
    RVInstance& instance = context.instance;
    if (instance.table->transaction.moreRows) rvRetrieveCloseCursor(instance);

    Owned<RVTableBlock> before = std::move(instance.table);
    context.mode = RVSyntaxContext::Mode::Definition;
    bool read = readTable(context) && context.tokens.peek() == TokenKind::CloseParen;
    context.mode = RVSyntaxContext::Mode::Modify;
    if (!read) {
        instance.table = std::move(before);
        return false;
    }
    retryPlaceholders(context);
    retrySort(instance, instance.table->source.sort);
    std::swap(instance.table, before);
    rvShareDataOff(instance);
    // The table stays where it is: work that has just called a handler goes on with it.
    std::swap(*instance.table, *before);
    instance.table->transaction = std::move(before->transaction);
    instance.table->rowMoves = before->rowMoves;

    followColumns(context, *before);
    compileAllAgain(context);
    rvQueryCriteriaRebuild(instance, *before);
    arrangeRows(instance);
    context.effects |= Effect::Relayout | Effect::RowHeights | Effect::ReportWidth | Effect::GridLayout |
                       Effect::Dependencies | Effect::Editor;
    return true;
}

}  // namespace

void compileAllAgain(RVSyntaxContext& context) {
    RVInstance& instance = context.instance;
    RVTableSource& source = instance.table->source;
    std::erase_if(source.sort,
                  [&](SortKey& key) { return !compileAgain(instance, key.expression, RootKind::Any); });
    if (!compileAgain(instance, source.filter, RootKind::Boolean)) source.filter = nullptr;
    for (auto& group : instance.groups) {
        for (RVAttribute& key : group->by) compileAgain(instance, key, RootKind::Any);
        for (SortKey& key : group->sort) compileAgain(instance, key.expression, RootKind::Any);
    }
    compileAgain(instance, instance.pointer, RootKind::Pointer);
    for (RVBand* band : instance.bands()) {
        compileAgain(instance, band->color, RootKind::Measure);
        compileAgain(instance, band->pointer, RootKind::Pointer);
    }
    for (auto& settings : instance.settings)
        forEachExpression(settings->attributes(), settings->self(),
                          [&](RVAttribute& attribute, const Attribute& row) {
                              compileAgain(instance, attribute, row.kind);
                          });
    forEachObject(instance, [&](RVGob& object) {
        bool compiles = true;
        forEachExpression(object.attributes(), object.self(),
                          [&](RVAttribute& attribute, const Attribute& row) {
                              bool isValue = attribute.get() == object.computedValue();
                              if (!compileAgain(instance, attribute, row.kind) && isValue) compiles = false;
                          });
        if (!compiles) destroyObject(context, object);
    });
}

bool modifyTable(RVSyntaxContext& context) {
    RVInstance& instance = context.instance;
    const RVTransaction& transaction = instance.table->transaction;
    if (transaction.fetching || transaction.updatedRow != 0) return false;
    const bool wasLooking = leaveCriteria(instance);
    const bool replaced = replaceTable(context);
    if (wasLooking && instance.table->criteria) returnToCriteria(instance);
    return replaced;
}

bool createTableColumn(RVSyntaxContext& context) {
    RVTableBlock& table = *context.instance.table;
    context.mode = RVSyntaxContext::Mode::Definition;
    auto column = readTableColumn(context);
    context.mode = RVSyntaxContext::Mode::Modify;
    // Computed columns are fields of a band: they come with their objects.
    if (!column || column->compute || table.findColumn(column->name) != 0) return false;

    column->added = true;
    noteSelectedColumns(table);
    const bool isSelected = column->type != RVColumnType::Blob;
    // The place of a destroyed column, where its cells hold the same type.
    for (int number = 1; number <= table.columnCount(); ++number) {
        RVColumnDef& place = table.column(number);
        if (!place.destroyed || place.type != column->type || place.length != column->length) continue;
        place = std::move(*column);
        if (isSelected) table.source.selected.push_back(number);
        retryPlaceholders(context);
        return true;
    }
    rvShareDataOff(context.instance);  // the others don't have the column
    table.addColumn(std::move(*column));
    if (isSelected) table.source.selected.push_back(table.columnCount());
    retryPlaceholders(context);  // its rule may name the column itself
    return true;
}

void destroyColumn(RVSyntaxContext& context, int number) {
    RVInstance& instance = context.instance;
    RVTableBlock& table = *instance.table;
    RVColumnDef& column = table.column(number);
    if (column.destroyed || instance.style == RVPresentationStyle::Crosstab) return;
    forEachObject(instance, [&](RVGob& object) {
        if (object.tableColumn() == number) destroyObject(context, object);
    });
    noteSelectedColumns(table);
    std::ranges::replace(table.source.selected, number, 0);
    std::ranges::replace(table.transaction.columns, number, 0);
    RowSet& rows = table.data();
    for (RVDataBuffer* buffer : {&rows.primary, &rows.deleted, &rows.filtered})
        for (RVRowRecord* row : *buffer) {
            rows.storeValue(*row, number, {});
            rows.freeOriginal(*row, number);
        }
    if (RVQueryCriteria* criteria = table.criteria.get())
        for (RVRowRecord* row : criteria->rows.primary) criteria->rows.storeValue(*row, number, {});
    RVColumnDef free;
    free.type = column.type;  // the cells keep it
    free.length = column.length;
    free.updateWhereClause = false;
    free.destroyed = true;
    column = std::move(free);
}

void objectCreated(RVSyntaxContext& context, RVGob& object) {
    if (object.computedValue()) context.effects |= Effect::Groups;
}

}  // namespace rowvane
