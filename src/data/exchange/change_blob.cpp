#include "data/exchange/change_blob.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "core/gob.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/arrange.h"
#include "data/exchange/change_blob_format.h"
#include "data/exchange/change_blob_reader.h"
#include "data/exchange/data_blob.h"
#include "data/exchange/row_state.h"
#include "data/query/query_mode.h"
#include "data/row_events.h"
#include "data/sort.h"
#include "data/update/update.h"

namespace rowvane {

using namespace change_blob;

namespace {

// The row's id in the control where it was made.
std::uint32_t originRowOf(const RowSet& rows, const RVRowRecord& row) {
    const RowChanges* changes = rows.changesIfAny(row);
    return changes && changes->originRow != 0 ? changes->originRow : row.id;
}

void writeValue(RV_MI_DATA_BLOB& blob, const CellValue& value) {
    std::visit(
        [&](const auto& given) {
            using Value = std::decay_t<decltype(given)>;
            if constexpr (std::is_same_v<Value, std::u16string_view>)
                blob.writeString(given);
            else if constexpr (std::is_same_v<Value, double>)
                blob.writeDouble(given);
            else if constexpr (std::is_same_v<Value, float>)
                blob.writeReal(given);
            else if constexpr (std::is_same_v<Value, DateTime>)
                blob.writeDateTime(given);
            else if constexpr (std::is_same_v<Value, Decimal>)
                blob.writeDecimal(given);
            else if constexpr (!std::is_same_v<Value, std::monostate>)
                blob.writeULong(static_cast<std::uint32_t>(given));
        },
        value);
}

void writeBlobCell(RV_MI_DATA_BLOB& blob, const RVBlobValue* value, const RVGob& object) {
    bool isInk = object.kind() == RVGobKind::InkPicture;
    if (!value || (isInk && !value->changed)) {
        blob.writeByte(CurrentNull);
        return blob.writeULong(0xFFFFFFFF);
    }
    // The content carries its own length, with the least significant byte first, and ends with a spare byte.
    auto length = static_cast<std::uint32_t>(value->bytes.size());
    blob.writeByte(Current);
    blob.writeULong(length + 4);
    for (int shift = 0; shift < 32; shift += 8) blob.writeByte(static_cast<std::uint8_t>(length >> shift));
    blob.writeBytes(value->bytes);
    blob.writeByte(0);
}

bool hasNews(const RVRowRecord* row) {
    return row->marks() != RowMarks{};
}

// What the record of a row says of it. When the database has it already, others only have to hear that,
// unless they don't know its values: these follow then as retrieved ones.
std::uint16_t statusOf(const RVTableBlock& table, const RVRowRecord& row) {
    const RowMarks& marks = row.marks();
    const std::uint16_t deleted = marks.isDeleted ? Deleted : 0;
    if (marks.isWritten || marks.isUntold) {
        const RowChanges* changes = table.data().changesIfAny(row);
        const bool isKnown = !changes || changes->count == changes->toldCount;
        return isKnown || marks.isDeleted ? deleted | Updated : 0;
    }
    return static_cast<std::uint16_t>((marks.isNew ? New : 0) | (marks.isModified ? Modified : 0) | deleted |
                                      (isKeyChanged(table, row) ? KeyChanged : 0));
}

void writeRow(RV_MI_DATA_BLOB& blob, const RVTableBlock& table, const RVRowRecord& row,
              const std::vector<const RVGob*>& blobObjects) {
    const RowSet& rows = table.data();
    const RowChanges* changes = rows.changesIfAny(row);
    const std::uint16_t status = statusOf(table, row);
    blob.writeUShort(status);
    blob.writeULong(row.id);
    blob.writeULong(originRowOf(rows, row));
    blob.writeULong(changes ? changes->count : 0);
    blob.writeULong(changes ? changes->originEntry : 0);
    if (status & Updated) return blob.writeByte(Marker);
    for (int column = 1; column <= rows.columnCount(); ++column) {
        RVColumnType type = rows.columnType(column);
        if (type == RVColumnType::Timestamp) continue;
        if (type == RVColumnType::Blob || type == RVColumnType::LargeValue) {
            const RVGob* object = blobObjects[static_cast<std::size_t>(column) - 1];
            if (object) writeBlobCell(blob, rows.blob(row, column), *object);
            continue;
        }
        CellValue current = rows.value(row, column);
        blob.writeByte(isNull(current) ? CurrentNull : Current);
        writeValue(blob, current);
        if (status == 0 || !rows.hasOriginal(row, column)) {
            blob.writeByte(NoOriginal);
            continue;
        }
        CellValue original = rows.value(row, column, CellVersion::Original);
        blob.writeByte(isNull(original) ? OriginalNull : Original);
        writeValue(blob, original);
    }
}

// Brings records into the rows of a control: into the rows that they speak of, wherever these stand, or into
// new ones.
class RowMerger {
 public:
    RowMerger(RowSet& rows, const std::vector<std::uint32_t>& places) : rows_(rows), places_(places) {
        for (const Section& section : sections)
            for (RVRowRecord* row : rows_.buffer(section.buffer)) {
                const RowChanges* changes = rows_.changesIfAny(*row);
                std::uint32_t entry = changes ? changes->originEntry : 0;
                known_.emplace(key(entry, originRowOf(rows_, *row)), Place{row, section.buffer});
                ids_.insert(row->id);
            }
    }

    void merge(const ChangeBlobReader& blob, const ChangeBlobReader::Record& record) {
        if (section_ != record.buffer) {
            section_ = record.buffer;
            rowsBefore_ = rows_.buffer(section_).size();
        }
        std::uint32_t entry = record.originEntry < places_.size() ? places_[record.originEntry] : 0;
        auto found = known_.find(key(entry, record.originRow));
        if (record.status & Updated) {
            if (found != known_.end()) takeAsWritten(found->second, record.status & Deleted);
            if (record.status & Deleted) known_.erase(key(entry, record.originRow));
            return;
        }
        RVRowRecord* row = found == known_.end() ? nullptr : found->second.row;
        if (!row) {
            row = newRow(entry, record.originRow);
            known_.emplace(key(entry, record.originRow), Place{row, record.buffer});
            takeValues(*row, blob, record);
            if (record.buffer == RVBuffer::Primary)
                rows_.primary.push_back(row);
            else
                place(row);
        } else {
            rows_.freeOriginals(*row);
            takeValues(*row, blob, record);
            ++rows_.changes(*row).count;
            if (found->second.buffer != record.buffer) {
                std::erase(rows_.buffer(found->second.buffer), row);
                found->second.buffer = record.buffer;
                place(row);
            }
        }
        rows_.setMarks(*row, {.isNew = (record.status & New) != 0,
                              .isModified = (record.status & Modified) != 0,
                              .isDeleted = (record.status & Deleted) != 0});
        rows_.markTold(*row);
    }

 private:
    struct Place {
        RVRowRecord* row;
        RVBuffer buffer;
    };

    // The sender's database has the row as it is here, or has it no more.
    void takeAsWritten(Place& place, bool isDeleted) {
        if (!isDeleted) {
            rows_.freeOriginals(*place.row);
            // Here it may be about to go.
            rows_.setMarks(*place.row, {.isDeleted = place.buffer == RVBuffer::Delete});
            rows_.markTold(*place.row);
            return;
        }
        std::erase(rows_.buffer(place.buffer), place.row);
        rows_.destroyRow(place.row);
    }

    static std::uint64_t key(std::uint32_t entry, std::uint32_t row) {
        return std::uint64_t{entry} << 32 | row;
    }

    RVRowRecord* newRow(std::uint32_t entry, std::uint32_t originRow) {
        // A row of the control that this one mirrors keeps its id, by which it is found again.
        if (entry == 0 && ids_.insert(originRow).second) return rows_.newRow(originRow);
        RVRowRecord* row = rows_.newRow();
        ids_.insert(row->id);
        RowChanges& changes = rows_.changes(*row);
        changes.originEntry = entry;
        changes.originRow = originRow;
        return row;
    }

    void takeValues(RVRowRecord& to, const ChangeBlobReader& blob, const ChangeBlobReader::Record& record) {
        for (int column = 1; column <= rows_.columnCount(); ++column) {
            if (const RVBlobValue* content = blob.rows.blob(*record.row, column)) {
                *rows_.storeBlob(to, column) = *content;
            } else if (rows_.columnType(column) != RVColumnType::Blob &&
                       rows_.columnType(column) != RVColumnType::LargeValue) {
                rows_.storeValue(to, column, blob.rows.value(*record.row, column));
                if (blob.rows.hasOriginal(*record.row, column))
                    rows_.setOriginal(to, column,
                                      blob.rows.value(*record.row, column, CellVersion::Original));
            }
        }
    }

    // Behind the rows that were there, each before the last one.
    void place(RVRowRecord* row) {
        RVDataBuffer& buffer = rows_.buffer(section_);
        buffer.insert(buffer.begin() + static_cast<std::ptrdiff_t>(std::min(rowsBefore_, buffer.size())),
                      row);
    }

    RowSet& rows_;
    const std::vector<std::uint32_t>& places_;
    std::unordered_map<std::uint64_t, Place> known_;  // by where the row was made
    std::unordered_set<std::uint32_t> ids_;
    RVBuffer section_ = RVBuffer::Primary;  // whose records come now
    std::size_t rowsBefore_ = rows_.primary.size();
};

}  // namespace

ChangeBlob writeChangeBlob(RVInstance& instance) {
    RowSet& rows = instance.table->data();
    ChangeBlob result;
    for (const Section& section : sections)
        result.rows += static_cast<int>(std::ranges::count_if(rows.buffer(section.buffer), hasNews));
    if (result.rows == 0) {
        rvRsmSave(rows.origins);  // what was changed is as it was
        return result;
    }

    RV_MI_DATA_BLOB blob;
    blob.writeString(blobTag);
    blob.writeString(versions[0].text);
    blob.writeULong(static_cast<std::uint32_t>(rows.columnCount()) + 1);
    blob.writeULong(headEntryType);
    blob.writeULong(headEntrySize);
    for (int column = 1; column <= rows.columnCount(); ++column)
        blob.writeULong(static_cast<std::uint32_t>(rows.columnType(column)));

    RVRsmList& origins = rows.origins;
    if (origins.empty()) origins.push_back({.owner = newOwner()});
    origins[0].savedChanges = origins[0].changes;
    blob.writeULong(static_cast<std::uint32_t>(origins.size()));
    for (const RowOrigin& origin : origins)
        for (std::uint32_t word : {origin.owner, origin.changes, origin.savedChanges}) blob.writeULong(word);
    rvRsmSave(origins);

    const std::vector<const RVGob*> blobObjects = findBlobObjects(instance);
    for (const Section& section : sections) {
        RVDataBuffer& buffer = rows.buffer(section.buffer);
        blob.writeString(section.name);
        blob.writeULong(static_cast<std::uint32_t>(std::ranges::count_if(buffer, hasNews)));
        std::erase_if(buffer, [&](RVRowRecord* row) {
            if (!hasNews(row)) return false;
            writeRow(blob, *instance.table, *row, blobObjects);
            const bool stays = rows.markTold(*row);
            if (!stays) rows.destroyRow(row);
            return !stays;
        });
    }
    result.bytes.assign(blob.content().begin(), blob.content().end());
    return result;
}

int applyChangeBlob(RVInstance& instance, std::span<const std::byte> bytes) {
    ChangeBlobReader blob(instance, bytes);
    if (int fault = blob.read()) return fault;

    RowSet& rows = instance.table->data();
    bool empty = rows.primary.empty() && rows.deleted.empty() && rows.filtered.empty();
    RVRsmList origins = rows.origins;
    // A control without rows becomes the mirror of the sender.
    if (origins.empty()) origins.push_back({.owner = empty ? 0 : newOwner()});
    auto places = rvRsmLoad(origins, blob.origins);
    if (!places) return -2;
    rows.origins = std::move(origins);

    RowMerger merger(rows, *places);
    for (const ChangeBlobReader::Record& record : blob.records) merger.merge(blob, record);

    return withDataShown(instance, [&] {
        rvTableResort(instance);
        if (instance.table->source.filter) rvFilterApply(instance);
        rvGroupsRecalc(instance);
        rowsReplaced(instance);
        return 0;
    });
}

}  // namespace rowvane
