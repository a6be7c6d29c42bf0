#include "data/editing/row_edit.h"

#include <algorithm>

#include "core/control_view.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/editing/accept_text.h"
#include "data/editing/current_cell.h"
#include "data/editing/text_value.h"
#include "data/retrieve/retrieve.h"
#include "data/row_events.h"
#include "platform/clock.h"
#include "platform/text/text.h"
#include "rowvane/codes.h"

namespace rowvane {

namespace {

void storeInitialValue(RowSet& rows, RVRowRecord& row, int column, const RVColumnDef& definition) {
    std::u16string_view text = definition.initial;
    auto says = [&](std::u16string_view a, std::u16string_view b) {
        return equalCaseBlind(text, a) || equalCaseBlind(text, b);
    };
    if (text.empty() || says(u"null", u"Set To Null")) return;
    bool isText = definition.type == RVColumnType::Char;
    if (says(u"spaces", u"Fill With Spaces")) {
        if (isText)
            rows.storeValue(row, column, std::u16string(static_cast<std::size_t>(definition.length), u' '));
    } else if (says(u"empty", u"Set To Empty String")) {
        if (isText) rows.storeValue(row, column, std::u16string_view(u""));
    } else if (says(u"today", u"Set To Today")) {
        rows.storeValue(row, column, systemClock().now());  // refused where it isn't a date
    } else {
        rows.storeValue(row, column,
                        valueOfText(text, definition.type, definition.length, NumberForm::Either).value);
    }
}

RVRowRecord* newInitialRow(RVInstance& instance) {
    RVTableBlock& table = *instance.table;
    RVRowRecord* row = table.rows().newRow();
    table.rows().setMarks(*row, {.isNew = true});
    for (int column = 1; column <= table.columnCount() && !instance.queryMode; ++column)
        storeInitialValue(table.rows(), *row, column, table.column(column));
    return row;
}

}  // namespace

void rvRowSetInitialValues(RVInstance& instance, RVBuffer buffer) {
    instance.table->rows().buffer(buffer).push_back(newInitialRow(instance));
}

int rvTableInsertRow(RVInstance& instance, int before, RVBuffer buffer) {
    if (buffer == RVBuffer::Primary) acceptText(instance);  // a refused text doesn't stop the new row
    RVDataBuffer& rows = instance.table->rows().buffer(buffer);
    int count = static_cast<int>(rows.size());
    int at = before >= 1 && before <= count ? before - 1 : count;
    rows.insert(rows.begin() + at, newInitialRow(instance));
    if (buffer == RVBuffer::Primary) rowsInserted(instance, at, 1);
    return at + 1;
}

int rvTableDeleteRow(RVInstance& instance, int number, RVBuffer code) {
    if (code == RVBuffer::Delete) return RV_ERR_HANDLE;
    RVTableBlock& table = *instance.table;
    RowSet& rows = table.rows();
    bool primary = code == RVBuffer::Primary;
    if (primary && number == 0) number = currentDataRow(instance) + 1;
    // What is typed in another row stays; a refused text doesn't stop it.
    if (primary && number != currentDataRow(instance) + 1) acceptText(instance);
    RVDataBuffer& buffer = rows.buffer(code);
    if (number < 1 || static_cast<std::size_t>(number) > buffer.size())
        return primary ? RV_ERR_ROW : RV_ERR_HANDLE;

    int index = number - 1;
    RVRowRecord* row = buffer[static_cast<std::size_t>(index)];
    buffer.erase(buffer.begin() + index);
    if (row->isNew() || !table.source.canUpdate()) {
        rows.destroyRow(row);
    } else {
        rows.markDeleted(*row);
        rows.releaseBlobs(*row);  // the database needs only the key to delete them
        rows.deleted.push_back(row);
    }
    if (!primary) return 0;
    rowsRemoved(instance, index, 1, index);
    rvRetrieveContinue(instance, MoreRows::Some);  // there is room for another one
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
    if (instance.view) instance.view->definitionChanged(Effect::Repaint, {});
}

int setDetailHeight(RVInstance& instance, int first, int last, int height) {
    RVTableBlock& table = *instance.table;
    if (first < 1 || first > table.rowCount() || last < first) return RV_ERR_ROW;
    for (int row = first; row <= std::min(last, table.rowCount()); ++row)
        table.rowHeights[table.row(row - 1)->id] = std::max(height, 0);
    if (instance.view) instance.view->rowsReplaced();
    return 0;
}

}  // namespace rowvane
