#include "data/row_moves.h"

#include <algorithm>
#include <span>
#include <utility>
#include <vector>

#include "core/instance.h"
#include "core/library_call.h"
#include "core/rows/buffer_room.h"
#include "core/rows/table_block.h"
#include "data/editing/accept_text.h"
#include "data/exchange/sharing.h"
#include "data/query/query_mode.h"
#include "data/retrieve/left_documents.h"
#include "data/row_events.h"
#include "rowvane/codes.h"

namespace rowvane {

namespace {

RVDataBuffer* findBuffer(RVInstance& instance, int code) {
    return code >= 0 && code <= 2 ? &instance.table->data().buffer(static_cast<RVBuffer>(code)) : nullptr;
}

// Limits the range to the existing rows of the buffer. Returns false if it is empty then.
bool fitRange(RowRange& range, const RVDataBuffer& rows) {
    range.last = std::min(range.last, static_cast<int>(rows.size()));
    return range.first >= 1 && range.first <= range.last;
}

bool isPrimary(int buffer) {
    return buffer == static_cast<int>(RVBuffer::Primary);
}

// Notifies the controls of new rows, which can start new groups.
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

// Copies the documents of a row. Those of a copied row are marked as unchanged: they are inserted together
// with the new row, but aren't written to a separate table, which has no record for it. For a row that moves,
// only allocates memory; handOverDocuments() then moves the documents.
//
// The new row also stores in which table its documents are. The other control may have no object that
// specifies it.
void copyDocuments(RVRowRecord& to, RowSet& rows, const RVRowRecord& from, const RVTableBlock& table,
                   RowTransfer transfer) {
    const RowSet& source = table.data();
    const auto& places = table.documentPlaces;
    for (int column = 1; column <= rows.columnCount(); ++column) {
        const RVBlobValue* document = source.blob(from, column);
        if (!document) continue;
        RVBlobValue& taken = *rows.storeBlob(to, column);
        if (transfer == RowTransfer::Copy)
            taken = {.bytes = document->bytes, .background = document->background};
        const auto place = static_cast<std::size_t>(column) - 1;
        const bool isToldHere = !document->place && &rows != &source && place < places.size();
        taken.place = isToldHere ? places[place] : document->place;
    }
}

void handOverDocuments(RVRowRecord& to, RowSet& rows, RVRowRecord& from, RowSet& source) {
    for (int column = 1; column <= rows.columnCount(); ++column)
        if (source.blob(from, column)) {
            RVBlobValue& taken = *rows.storeBlob(to, column);
            auto place = std::move(taken.place);
            taken = std::move(*source.storeBlob(from, column));
            taken.place = std::move(place);
        }
}

// Rows that will be inserted into a buffer. If put() isn't called, the destructor undoes all changes.
class ArrivingRows {
 public:
    ArrivingRows(RowSet& set, std::vector<RVRowRecord*> given) : rows(std::move(given)), set_(set) {
        marks_.reserve(rows.size());
    }
    ~ArrivingRows() {
        for (std::size_t i = 0; i < marks_.size(); ++i) set_.setMarks(*rows[i], marks_[i]);
        for (std::size_t i = 0; i < copies_; ++i) set_.destroyRow(rows[i]);
    }
    ArrivingRows(const ArrivingRows&) = delete;
    ArrivingRows& operator=(const ArrivingRows&) = delete;

    void copyFrom(const RVTableBlock& source, RowTransfer transfer) {
        for (RVRowRecord*& row : rows) {
            const RVRowRecord& original = *std::exchange(row, set_.newRow());
            ++copies_;
            set_.copyValues(*row, source.data(), original);
            copyDocuments(*row, set_, original, source, transfer);
            set_.setMarks(*row, {.isNew = true, .isModified = true});
        }
    }
    void markFor(RVBuffer buffer) {
        for (RVRowRecord* row : rows) {
            marks_.push_back(row->marks());
            if (buffer == RVBuffer::Delete)
                set_.markDeleted(*row);
            else if (row->isDeleted())
                set_.markBack(*row);
        }
    }
    // Inserts the rows. The buffer must already have room for them.
    void put(RVDataBuffer& buffer, int at) {
        buffer.insert(buffer.begin() + at, rows.begin(), rows.end());
        marks_.clear();
        copies_ = 0;
    }

    std::vector<RVRowRecord*> rows;

 private:
    RowSet& set_;
    std::vector<RowMarks> marks_;
    std::size_t copies_ = 0;
};

int moveRows(RVInstance& source, RowRange range, RVInstance& target, int before, int buffer,
             RowTransfer transfer) {
    RVDataBuffer *from = nullptr, *to = nullptr;
    const auto isPossible = [&] {
        from = findBuffer(source, range.buffer);
        to = findBuffer(target, buffer);
        return from && to && sameColumnTypes(source, target) && before >= 1 && fitRange(range, *from);
    };
    if (!isPossible()) return RV_ERR_HANDLE;
    // An event handler of one control can destroy or change the other one.
    for (RVInstance* control : {&source, &target}) {
        const bool isAccepted = acceptAllTexts(*control);
        for (const RVInstance* each : {&source, &target}) throwIfDestroyed(*each);
        if (!isAccepted) return RV_ERR_HANDLE;
    }
    if (!isPossible()) return RV_ERR_HANDLE;

    RowSet& sourceRows = source.table->data();
    RowSet& targetRows = target.table->data();
    const bool within = &sourceRows == &targetRows, moves = transfer == RowTransfer::Move;
    const int first = range.first - 1, count = range.last - first;
    int at = std::min(before - 1, static_cast<int>(to->size()));
    if (moves && from == to && at >= first && at <= range.last) return 0;  // they are already there

    const std::span<RVRowRecord* const> given(from->data() + first, static_cast<std::size_t>(count));
    const bool areNewThere = !moves || !within;
    if (areNewThere && !takeDocumentsAlong(source, given, isPrimary(range.buffer) ? first : -1))
        return RV_ERR_FAILED;
    // Allocate all memory before the first row is removed from its buffer.
    ArrivingRows arriving(targetRows, {given.begin(), given.end()});
    if (areNewThere) arriving.copyFrom(*rowsOwner(source).table, transfer);
    arriving.markFor(static_cast<RVBuffer>(buffer));
    makeRoom(*to, arriving.rows.size());
    const auto begin = from->begin() + first, end = from->begin() + range.last;
    if (moves) {
        for (auto row = begin; !within && row != end; ++row) {
            handOverDocuments(*arriving.rows[static_cast<std::size_t>(row - begin)], targetRows, **row,
                              sourceRows);
            sourceRows.destroyRow(*row);
        }
        from->erase(begin, end);
        if (from == to && at > first) at -= count;
    }
    arriving.put(*to, at);

    if (from == to) {
        if (!isPrimary(buffer)) return 0;
        if (moves) {
            rowsReplaced(source);
            return 0;
        }
    }
    if (moves && isPrimary(range.buffer)) rowsRemoved(source, first, count, std::max(first - 1, 0));
    for (const RVInstance* each : {&source, &target}) throwIfDestroyed(*each);
    if (isPrimary(buffer)) rowsArrived(target, at, count);
    return 0;
}

int discardRows(RVInstance& instance, RowRange range) {
    RVDataBuffer* rows = findBuffer(instance, range.buffer);
    if (!rows) return RV_ERR_HANDLE;
    if (rows->empty() && !isPrimary(range.buffer)) return 0;
    if (!fitRange(range, *rows)) return RV_ERR_HANDLE;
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
