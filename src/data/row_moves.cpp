#include "data/row_moves.h"

#include <algorithm>
#include <array>
#include <vector>

#include "core/instance.h"
#include "core/program_call.h"
#include "core/rows/table_block.h"
#include "data/editing/accept_text.h"
#include "data/query/query_mode.h"
#include "data/row_events.h"

namespace rowvane {

namespace {

constexpr int refused = -5;

RVDataBuffer* findBuffer(RVInstance& instance, int code) {
    return code >= 0 && code <= 2 ? &instance.table->data().buffer(static_cast<RVBuffer>(code)) : nullptr;
}

// Cuts the range at the end of its buffer; false when nothing is left.
bool fitRange(RowRange& range, const RVDataBuffer& rows) {
    range.last = std::min(range.last, static_cast<int>(rows.size()));
    return range.first >= 1 && range.first <= range.last;
}

bool isPrimary(int buffer) {
    return buffer == static_cast<int>(RVBuffer::Primary);
}

// Rows that come may start groups.
void rowsArrived(RVInstance& instance, int row, int count) {
    rowsInserted(instance, row, count);
    if (instance.groups.empty()) return;
    rowsReplaced(instance);
}

}  // namespace

bool sameColumnTypes(const RVInstance& a, const RVInstance& b) {
    auto typeOf = [](const RVInstance& instance, int column) {
        RVColumnType type = instance.table->column(column).type;
        return type == RVColumnType::Date ? RVColumnType::DateTime : type;
    };
    int columns = a.table->columnCount();
    if (columns != b.table->columnCount()) return false;
    for (int column = 1; column <= columns; ++column)
        if (typeOf(a, column) != typeOf(b, column)) return false;
    return true;
}

namespace {

// A row that moves hands them over. Those of a copy count as unchanged: they are written with the new row, but
// not into a table of their own, where it has no record.
void takeDocuments(RVRowRecord& to, RowSet& rows, RVRowRecord& from, RowSet& source, RowTransfer transfer) {
    for (int column = 1; column <= rows.columnCount(); ++column) {
        const RVBlobValue* document = source.blob(from, column);
        if (!document) continue;
        RVBlobValue& taken = *rows.storeBlob(to, column);
        if (transfer == RowTransfer::Move)
            taken = std::move(*source.storeBlob(from, column));
        else
            taken = {.bytes = document->bytes, .background = document->background};
    }
}

int moveRows(RVInstance& source, RowRange range, RVInstance& target, int before, int buffer,
             RowTransfer transfer) {
    RVDataBuffer *from = nullptr, *to = nullptr;
    const auto isPossible = [&] {
        from = findBuffer(source, range.buffer);
        to = findBuffer(target, buffer);
        return from && to && sameColumnTypes(source, target) && before >= 1 && fitRange(range, *from);
    };
    if (!isPossible()) return refused;
    // Whoever hears of one control may end or change the other.
    for (RVInstance* control : {&source, &target}) {
        const bool isAccepted = acceptAllTexts(*control);
        for (const RVInstance* each : {&source, &target}) stopIfEnded(*each);
        if (!isAccepted) return refused;
    }
    if (!isPossible()) return refused;

    RowSet& sourceRows = source.table->data();
    RowSet& targetRows = target.table->data();
    const bool within = &sourceRows == &targetRows, moves = transfer == RowTransfer::Move;
    const int first = range.first - 1, count = range.last - first;
    int at = std::min(before - 1, static_cast<int>(to->size()));
    if (moves && from == to && at >= first && at <= range.last) return 0;  // they stand there already

    std::vector<RVRowRecord*> rows((*from).begin() + first, (*from).begin() + range.last);
    if (moves) {
        from->erase(from->begin() + first, from->begin() + range.last);
        if (from == to && at > first) at -= count;
    }
    for (RVRowRecord*& row : rows) {
        if (!moves || !within) {
            RVRowRecord* copy = targetRows.newRow();
            targetRows.copyValues(*copy, sourceRows, *row);
            takeDocuments(*copy, targetRows, *row, sourceRows, transfer);
            targetRows.setMarks(*copy, {.isNew = true, .isModified = true});
            if (moves) sourceRows.destroyRow(row);
            row = copy;
        }
        if (buffer == static_cast<int>(RVBuffer::Delete))
            targetRows.markDeleted(*row);
        else if (row->marks().isDeleted)
            targetRows.markBack(*row);
    }
    to->insert(to->begin() + at, rows.begin(), rows.end());

    if (from == to) {
        if (!isPrimary(buffer)) return 0;
        if (moves) {
            rowsReplaced(source);
            return 0;
        }
    }
    if (moves && isPrimary(range.buffer)) rowsRemoved(source, first, count, std::max(first - 1, 0));
    for (const RVInstance* each : {&source, &target}) stopIfEnded(*each);
    if (isPrimary(buffer)) rowsArrived(target, at, count);
    return 0;
}

int discardRows(RVInstance& instance, RowRange range) {
    RVDataBuffer* rows = findBuffer(instance, range.buffer);
    if (!rows) return refused;
    if (rows->empty() && !isPrimary(range.buffer)) return 0;
    if (!fitRange(range, *rows)) return refused;
    auto first = rows->begin() + range.first - 1, end = rows->begin() + range.last;
    for (auto row = first; row != end; ++row) instance.table->data().destroyRow(*row);
    rows->erase(first, end);
    if (isPrimary(range.buffer))
        rowsRemoved(instance, range.first - 1, range.last - range.first + 1, std::max(range.first - 2, 0));
    return 0;
}

}  // namespace

int moveRowRange(RVInstance& source, RowRange range, RVInstance& target, int before, int buffer,
                 RowTransfer transfer) {
    return withDataShown(source, [&] {
        return withDataShown(target,
                             [&] { return moveRows(source, range, target, before, buffer, transfer); });
    });
}

int discardRowRange(RVInstance& instance, RowRange range) {
    return withDataShown(instance, [&] { return discardRows(instance, range); });
}

void clearOriginalValues(RVInstance& instance) {
    instance.table->data().takeAllAsRetrieved();
    marksChanged(instance);
}

}  // namespace rowvane
