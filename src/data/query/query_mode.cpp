#include "data/query/query_mode.h"

#include <algorithm>

#include "core/control_view.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/arrange.h"
#include "data/editing/accept_text.h"
#include "data/editing/current_cell.h"
#include "data/retrieve/retrieve.h"
#include "data/row_events.h"
#include "data/transaction.h"
#include "platform/database/graphic_select.h"
#include "platform/database/sql_text.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr int rowsOfCriteria = 24;

void appendRows(RowSet& rows) {
    for (int row = 0; row < rowsOfCriteria; ++row) rows.primary.push_back(rows.newRow());
}

RVQueryCriteria& criteriaOf(RVTableBlock& table) {
    if (!table.criteria) {
        table.criteria = std::make_unique<RVQueryCriteria>();
        RowSet& rows = table.criteria->rows;
        for (int column = 1; column <= table.columnCount(); ++column) rows.addColumn(RVColumnType::Char);
        appendRows(rows);
    }
    return *table.criteria;
}

void show(RVInstance& instance, bool criteria) {
    RVTableBlock& table = *instance.table;
    if (criteria) criteriaOf(table);
    instance.queryMode = criteria;
    table.showCriteria(criteria);
    rvGroupsRecalc(instance);
}

void startAtFirstCell(RVInstance& instance) {
    RVTableBlock& table = *instance.table;
    table.firstVisibleRow = 0;
    rowsReplaced(instance, CurrentRow::First);
}

}  // namespace

bool canChangeQueryMode(const RVInstance& instance) {
    const RVTableBlock& table = *instance.table;
    const std::u16string_view text = table.source.text;
    if (table.sharePrimary || table.transaction.fetching || text.empty() ||
        table.source.kind != RVTableSource::Kind::Retrieve)
        return false;
    switch (instance.style) {
        case RVPresentationStyle::Crosstab:
        case RVPresentationStyle::Composite:
        case RVPresentationStyle::Ole:
        case RVPresentationStyle::RichText:
            return false;
        default:
            break;
    }
    if (isGraphicSelect(text)) return toLower(text).find(u" union ") == text.npos;
    const SqlDialect dialect = sqlDialect(instance);
    if (shrSqlFindKeyword(u"union", text, dialect)) return false;
    auto select = shrSqlFindKeyword(u"select", text, dialect);
    return select && !shrSqlFindKeyword(u"select", text.substr(select->end), dialect);
}

bool rvQueryModeToggle(RVInstance& instance) {
    const bool entering = !instance.queryMode;
    if (!canChangeQueryMode(instance)) return false;
    if (entering &&
        (instance.style == RVPresentationStyle::Label || instance.style == RVPresentationStyle::Graph))
        return false;
    if (!acceptText(instance)) return false;
    show(instance, entering);
    startAtFirstCell(instance);
    return true;
}

bool rvQuerySortToggle(RVInstance& instance) {
    if (!instance.queryMode && !rvQueryModeToggle(instance)) return false;
    if (!acceptText(instance)) return false;
    RVTableBlock& table = *instance.table;
    RVQueryCriteria& criteria = criteriaOf(table);
    RVDataBuffer& rows = criteria.rows.primary;
    criteria.sorts = !criteria.sorts;
    if (criteria.sorts) {
        RVRowRecord* row = criteria.rows.newRow();
        for (int column = 1; column <= table.columnCount(); ++column)
            criteria.rows.storeValue(*row, column, *loadString(text_id::NotSorted));
        rows.insert(rows.begin(), row);
    } else if (!rows.empty()) {
        criteria.rows.destroyRow(rows.front());
        rows.erase(rows.begin());
    }
    startAtFirstCell(instance);
    return true;
}

void rvQueryClear(RVInstance& instance) {
    RVTableBlock& table = *instance.table;
    if (!table.criteria) return;
    table.criteria->rows.clear();
    table.criteria->sorts = false;
    appendRows(table.criteria->rows);
    if (!instance.queryMode) return;
    instance.editing.changed = false;
    if (instance.view) instance.view->edit.end();  // so that the next key begins a new criterion
    startAtFirstCell(instance);
}

void rvQueryCriteriaRebuild(RVInstance& instance, const RVTableBlock& before) {
    if (!before.criteria || !canChangeQueryMode(instance)) return;
    const RVQueryCriteria& old = *before.criteria;
    RVTableBlock& table = *instance.table;
    RVQueryCriteria& criteria = criteriaOf(table);
    criteria.sorts = old.sorts;
    criteria.sortByName = old.sortByName;
    RowSet& rows = criteria.rows;
    while (rows.primary.size() < old.rows.primary.size()) rows.primary.push_back(rows.newRow());
    for (int column = 1; column <= table.columnCount(); ++column) {
        const int number = before.findColumn(table.column(column).name);
        if (number == 0 && criteria.sorts)
            rows.storeValue(*rows.primary.front(), column, *loadString(text_id::NotSorted));
        if (number == 0) continue;
        for (std::size_t row = 0; row < old.rows.primary.size(); ++row)
            rows.storeValue(*rows.primary[row], column, old.rows.value(*old.rows.primary[row], number));
    }
}

CriteriaRows criteriaRows(const RVInstance& instance) {
    const RVQueryCriteria* criteria = instance.table->criteria.get();
    if (!criteria) return {0, 0};
    return {criteria->sorts ? 1 : 0, static_cast<int>(criteria->rows.primary.size())};
}

std::u16string criteriaText(const RVInstance& instance) {
    const RVQueryCriteria* criteria = instance.table->criteria.get();
    std::u16string text;
    std::size_t used = 0;  // the end of the last criterion
    const CriteriaRows rows = criteriaRows(instance);
    for (int row = rows.first; row < rows.end; ++row) {
        if (row > rows.first) text += u"\r\n";
        for (int column = 1; column <= instance.table->columnCount(); ++column) {
            if (column > 1) text += u'\t';
            const RVRowRecord& record = *criteria->rows.primary[static_cast<std::size_t>(row)];
            const CellValue value = criteria->rows.value(record, column);
            const auto* typed = std::get_if<std::u16string_view>(&value);
            if (!typed || trimSpace(*typed).empty()) continue;
            text += *typed;
            used = text.size();
        }
    }
    text.resize(used);
    return text;
}

void setCriteriaText(RVInstance& instance, std::u16string_view text) {
    RVTableBlock& table = *instance.table;
    RowSet& cells = criteriaOf(table).rows;
    auto row = static_cast<std::size_t>(criteriaRows(instance).first);
    int column = 1;
    for (std::size_t at = 0; at <= text.size() && row < cells.primary.size();) {
        const std::size_t end = std::min(text.find_first_of(u"\t\r\n", at), text.size());
        const std::u16string_view criterion = text.substr(at, end - at);
        if (!criterion.empty() && column <= table.columnCount())
            cells.storeValue(*cells.primary[row], column, criterion);
        ++column;
        if (end < text.size() && text[end] != u'\t') {
            column = 1;
            ++row;
        }
        at = end + (text.substr(end, 2) == u"\r\n" ? 2 : 1);
    }
}

std::vector<std::u16string> criteriaCells(const RVInstance& instance) {
    std::vector<std::u16string> cells;
    std::size_t used = 0;
    const CriteriaRows rows = criteriaRows(instance);
    for (int row = rows.first; row < rows.end; ++row) {
        const RowSet& criteria = instance.table->criteria->rows;
        const RVRowRecord& record = *criteria.primary[static_cast<std::size_t>(row)];
        for (int column = 1; column <= instance.table->columnCount(); ++column) {
            cells.emplace_back(criteria.text(record, column));
            if (!cells.back().empty()) used = cells.size();
        }
    }
    cells.resize(used);
    return cells;
}

bool hasOtherCriteria(const RVInstance& instance) {
    return criteriaCells(instance) != instance.table->searched.value_or(std::vector<std::u16string>());
}

std::optional<PlaceInCriteria> leaveCriteria(RVInstance& instance) {
    if (!instance.queryMode) return std::nullopt;
    const PlaceInCriteria place{currentRecord(instance), currentCell(instance), instance.editing};
    renumberCurrentRow(instance, -1);  // the data has no current row
    show(instance, false);
    return place;
}

void returnToCriteria(RVInstance& instance, const PlaceInCriteria& place) {
    RVTableBlock& table = *instance.table;
    const bool hasHeardOfRows = table.toldCell.row >= 0;
    show(instance, true);
    if (place.row.placeIn(table.rows()) < 0) return startAtFirstCell(instance);
    stayInCell(instance, place.row, place.cell);
    if (hasHeardOfRows) table.toldCell = {};
    rowsReplaced(instance);
    if (!place.editing.changed || place.row != currentRecord(instance)) return;
    if (instance.view) instance.view->showEditorText(place.editing.typedText.value_or(u""));
    instance.editing.typedText = place.editing.typedText;
    instance.editing.changed = true;
}

}  // namespace rowvane
