#include "data/editing/row_edit.h"

#include <algorithm>

#include "core/attributes/text_value.h"
#include "core/control_view.h"
#include "core/instance.h"
#include "core/instance_registry.h"
#include "core/rows/row_reference.h"
#include "core/rows/table_block.h"
#include "data/editing/accept_text.h"
#include "data/editing/current_cell.h"
#include "data/editing/item.h"
#include "data/exchange/sharing.h"
#include "data/query/query_mode.h"
#include "data/retrieve/retrieve.h"
#include "data/row_events.h"
#include "platform/clock.h"
#include "platform/text/text.h"
#include "rowvane/codes.h"

namespace rowvane {

namespace {

void storeInitialValue(RowSet& rows, RVRowRecord& row, int column, const RVColumnDef& definition) {
    std::u16string_view text = definition.initial;
    auto isOneOf = [&](std::u16string_view a, std::u16string_view b) {
        return equalCaseBlind(text, a) || equalCaseBlind(text, b);
    };
    if (text.empty() || isOneOf(u"null", u"Set To Null")) return;
    bool isText = definition.type == RVColumnType::Char;
    if (isOneOf(u"spaces", u"Fill With Spaces")) {
        if (isText)
            rows.storeValue(row, column, std::u16string(static_cast<std::size_t>(definition.length), u' '));
    } else if (isOneOf(u"empty", u"Set To Empty String")) {
        if (isText) rows.storeValue(row, column, std::u16string_view(u""));
    } else if (isOneOf(u"today", u"Set To Today")) {
        rows.storeValue(row, column, systemClock().now());  // no effect if the column isn't a date
    } else {
        rows.storeValue(row, column,
                        valueOfText(text, definition.type, definition.length, NumberForm::Either).value);
    }
}

// The rows that a control changes. In query mode, these are its own criteria, otherwise the data, even if the
// control that owns the data is in query mode.
struct ChangedRows {
    explicit ChangedRows(RVInstance& instance)
        : source(instance.queryMode ? instance : rowsOwner(instance)),
          set(instance.queryMode ? source.table->rows() : source.table->data()),
          teller(source.queryMode ? instance : source) {}

    RVInstance& source;  // defines their columns
    RowSet& set;
    RVInstance& teller;  // notifies the controls that show them
};

RVRowRecord* newInitialRow(const RVInstance& instance, const ChangedRows& rows) {
    const RVTableBlock& table = *rows.source.table;
    RVRowRecord* row = rows.set.newRow();
    rows.set.setMarks(*row, {.isNew = true});
    for (int column = 1; column <= table.columnCount() && !instance.queryMode; ++column)
        storeInitialValue(rows.set, *row, column, table.column(column));
    return row;
}

// Accepts pending edits, except in the row `except`. Continues even if a text is refused. Returns the
// position of `row` afterwards, because event handlers can move it.
int acceptTypedFirst(RVInstance& instance, int row, int except) {
    const RowReference meant(ChangedRows(instance).set, row);
    if (!instance.queryMode)
        acceptAllTexts(instance, except);
    else if (except < 0 || except != currentDataRow(instance))
        acceptText(instance);
    return meant.placeIn(ChangedRows(instance).set);
}

}  // namespace

void rvRowSetInitialValues(RVInstance& instance, RVBuffer buffer) {
    const ChangedRows rows(instance);
    rows.set.buffer(buffer).push_back(newInitialRow(instance, rows));
}

int rvTableInsertRow(RVInstance& instance, int before, RVBuffer code) {
    if (code == RVBuffer::Primary) before = acceptTypedFirst(instance, countedFrom0(before), -1) + 1;
    const ChangedRows rows(instance);
    RVDataBuffer& buffer = rows.set.buffer(code);
    const int count = static_cast<int>(buffer.size());
    // The row that specifies the sort order stays at the top.
    const int top = instance.queryMode ? criteriaRows(instance).first : 0;
    const int at = before >= 1 && before <= count ? std::max(before - 1, top) : count;
    buffer.insert(buffer.begin() + at, newInitialRow(instance, rows));
    if (code != RVBuffer::Primary) return at + 1;
    const RowReference inserted(rows.set, at);
    const std::uint32_t id = instance.id;
    rowsInserted(rows.teller, at, 1);  // an event handler can move the new row
    return findInstance(id) ? inserted.placeIn(ChangedRows(instance).set) + 1 : at + 1;
}

int rvTableDeleteRow(RVInstance& instance, int number, RVBuffer code) {
    if (code == RVBuffer::Delete) return RV_ERR_HANDLE;
    const bool primary = code == RVBuffer::Primary;
    if (primary && number == 0) number = currentDataRow(instance) + 1;
    const int meant = countedFrom0(number),
              index = primary ? acceptTypedFirst(instance, meant, meant) : meant;
    const ChangedRows rows(instance);
    RVDataBuffer& buffer = rows.set.buffer(code);
    if (index < 0 || static_cast<std::size_t>(index) >= buffer.size())
        return primary ? RV_ERR_ROW : RV_ERR_HANDLE;

    if (instance.queryMode && index < criteriaRows(instance).first) instance.table->criteria->sorts = false;
    RVRowRecord* row = buffer[static_cast<std::size_t>(index)];
    if (rows.source.table->source.canUpdate())
        rows.set.deleteRow(row);
    else
        rows.set.destroyRow(row);
    buffer.erase(buffer.begin() + index);
    if (!primary) return 0;
    rowsRemoved(rows.teller, index, 1, index);
    rvRetrieveContinue(rows.teller, MoreRows::Some);  // the window has room for another row
    return 1;
}

void selectRows(RVInstance& instance, int first, int end, bool isSelected) {
    const std::uint64_t before = instance.selectedRows.changes();
    for (int row = first; row < end; ++row) {
        const std::uint32_t id = instance.table->row(row)->id;
        if (isSelected)
            instance.selectedRows.insert(id);
        else
            instance.selectedRows.erase(id);
    }
    if (instance.selectedRows.changes() == before) return;
    notifyViews(instance, [](ControlView& view) { view.definitionChanged(Effect::Repaint); });
}

int setDetailHeight(RVInstance& instance, int first, int last, int height) {
    RVTableBlock& table = *instance.table;
    if (first < 1 || first > table.rowCount() || last < first) return RV_ERR_ROW;
    for (int row = first; row <= std::min(last, table.rowCount()); ++row)
        table.rowHeights[table.row(row - 1)->id] = std::max(height, 0);
    table.log.everythingChanged();
    notifyViews(instance, [](ControlView& view) { view.rowsReplaced(); });
    return 0;
}

}  // namespace rowvane
