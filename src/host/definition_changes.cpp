#include <algorithm>
#include <set>

#include "core/attributes/attribute_table.h"
#include "core/definition/compile_finish.h"
#include "core/definition/modify.h"
#include "core/definition/report_lists.h"
#include "core/definition/syntax_read.h"
#include "core/expression.h"
#include "core/instance.h"
#include "data/arrange.h"
#include "data/exchange/sharing.h"
#include "data/query/query_mode.h"
#include "data/retrieve/result_columns.h"
#include "data/retrieve/retrieve.h"
#include "data/retrieve/table_column.h"
#include "data/retrieve/table_statement.h"
#include "objects/column_gob.h"
#include "platform/text/lexer.h"
#include "platform/text/text.h"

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

// Calls `work` for each expression of the report, with what it has to be. Those of the table's columns belong
// to the table.
template <typename Work>
void forEachExpression(RVInstance& instance, Work work) {
    RVTableSource& source = instance.table->source;
    for (SortKey& key : source.sort) work(key.expression, RootKind::Any);
    work(source.filter, RootKind::Boolean);
    for (auto& group : instance.groups) {
        for (RVAttribute& key : group->by) work(key, RootKind::Any);
        for (SortKey& key : group->sort) work(key.expression, RootKind::Any);
    }
    work(instance.pointer, RootKind::Pointer);
    for (RVBand* band : instance.bands()) {
        work(band->color, RootKind::Measure);
        work(band->pointer, RootKind::Pointer);
    }
    const auto visit = [&](RVAttribute& attribute, const Attribute& row) { work(attribute, row.kind); };
    for (auto& settings : instance.settings)
        forEachExpression(settings->attributes(), settings->self(), visit);
    forEachObject(instance,
                  [&](RVGob& object) { forEachExpression(object.attributes(), object.self(), visit); });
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
    stopSharing(instance);
    // The table and its rows stay where they are: work that has just called a handler goes on with them.
    std::swap(*instance.table, *before);
    instance.table->takePlaceOfRows(*before);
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
    std::set<const RVExprRoot*> wrong;
    forEachExpression(instance, [&](RVAttribute& attribute, RootKind kind) {
        if (!compileAgain(instance, attribute, kind)) wrong.insert(attribute.get());
    });
    RVTableSource& source = instance.table->source;
    std::erase_if(source.sort, [&](const SortKey& key) { return wrong.contains(key.expression.get()); });
    if (wrong.contains(source.filter.get())) source.filter = nullptr;
    forEachObject(instance, [&](RVGob& object) {
        if (wrong.contains(object.computedValue())) destroyObject(context, object);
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
    stopSharing(context.instance);  // the others don't have the column
    table.addColumn(std::move(*column));
    if (isSelected) table.source.selected.push_back(table.columnCount());
    retryPlaceholders(context);  // its rule may name the column itself
    return true;
}

namespace {

// "#3 * 2" as "price * 2".
std::u16string withNames(const RVTableBlock& table, std::u16string_view text) {
    std::u16string named;
    std::size_t written = 0;
    for (TokenStream tokens(text);
         tokens.peek() != TokenKind::End && tokens.peek() != TokenKind::Malformed;) {
        const auto digits = tokens.next(TokenKind::ColumnNumber);
        if (!digits) {
            tokens.match(tokens.peek());
            continue;
        }
        const int number = textToLong(*digits);
        if (number < 1 || number > table.columnCount()) continue;
        const std::u16string& name = table.column(number).name;
        TokenStream word(name);
        if (!word.match(TokenKind::Word) || !word.match(TokenKind::End)) continue;
        const std::size_t start = text.rfind(u'#', tokens.mark() - 1);
        named.append(text.substr(written, start - written)).append(name);
        written = tokens.mark();
    }
    return named.append(text.substr(written));
}

// The columns behind one that goes have other numbers in the written definition, but the same names.
void nameColumnsInExpressions(RVInstance& instance) {
    nameColumns(instance);
    RVTableBlock& table = *instance.table;
    const auto name = [&](RVAttribute& attribute, RootKind kind) {
        if (!attribute || attribute->isLiteral()) return;
        const std::u16string& source = attribute->source;
        const std::size_t begin = source.find(u'\t') + 1;  // 0 without a literal before it
        const std::u16string named =
            source.substr(0, begin) + withNames(table, std::u16string_view(source).substr(begin));
        if (named == source) return;
        RVAttribute same =
            rvExprCompile(instance, named, kind, begin == 0 ? Split::Whole : Split::LiteralOrExpression);
        if (!same) return;
        same->axis = attribute->axis;
        attribute = std::move(same);
    };
    forEachExpression(instance, name);
    for (int number = 1; number <= table.columnCount(); ++number) {
        name(table.column(number).validation, RootKind::Boolean);
        name(table.column(number).validationMessage, RootKind::Text);
    }
    instance.sparseNames = withNames(table, instance.sparseNames);
}

}  // namespace

void destroyColumn(RVSyntaxContext& context, int number) {
    RVInstance& instance = context.instance;
    RVTableBlock& table = *instance.table;
    RVColumnDef& column = table.column(number);
    if (column.destroyed || instance.style == RVPresentationStyle::Crosstab) return;
    nameColumnsInExpressions(instance);
    context.effects |= Effect::Dependencies;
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
