#include "data/change_blob.h"

#include <algorithm>
#include <unordered_map>

#include "core/gob.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "data/arrange.h"
#include "data/data_blob.h"
#include "data/row_events.h"
#include "data/row_moves.h"
#include "data/row_state.h"
#include "data/sort.h"
#include "platform/text.h"

namespace rowvane {

namespace {

constexpr std::u16string_view blobTag = u"Quenfold ChangeBlob";
constexpr std::uint32_t headEntryType = 16, headEntrySize = 4;

struct Version {
    std::u16string_view text;
    bool marksOriginals;  // the older layout says of every value whether it is there
};
constexpr Version versions[] = {
    {u"Version 10.5", true}, {u"Version 10.0", true}, {u"Version 9.0", true},
    {u"Version 8.0", true},  {u"Version 7.5", true},  {u"Ferrow 7.0", false},
};

struct Section {
    std::u16string_view name;
    RVBuffer buffer;
};
constexpr Section sections[] = {
    {u"DATA", RVBuffer::Primary}, {u"DELETE", RVBuffer::Delete}, {u"FILTER", RVBuffer::Filter}};

enum StatusBit : std::uint16_t {
    New = 0x8000,
    Modified = 0x4000,
    Deleted = 0x2000,
    KeyChanged = 0x1000,
    Updated = 0x0800,  // no values follow
};

std::uint16_t statusOf(const RVRowRecord& row) {
    return static_cast<std::uint16_t>((row.isNew ? New : 0) | (row.isModified ? Modified : 0) |
                                      (row.isDeleted ? Deleted : 0) | (row.keyChanged ? KeyChanged : 0) |
                                      (row.isUpdated ? Updated : 0));
}
void setStatus(RVRowRecord& row, std::uint16_t status) {
    row.isNew = status & New;
    row.isModified = status & Modified;
    row.isDeleted = status & Deleted;
    row.keyChanged = status & KeyChanged;
    row.isUpdated = false;
}

// What stands before a value.
enum Mark : std::uint8_t {
    Current = 0,
    CurrentNull = 1,
    Original = 2,
    OriginalNull = 3,
    NoOriginal = 4,
    Marker = 5
};

// Contents of blob columns travel only where an object shows them. By column, from 0; null for all others.
std::vector<const RVGob*> findBlobObjects(const RVInstance& instance) {
    std::vector<const RVGob*> objects(static_cast<std::size_t>(instance.table->columnCount()));
    for (int column = 1; column <= instance.table->columnCount(); ++column) {
        if (instance.table->column(column).type != RVColumnType::Blob) continue;
        const RVGob* object = instance.findColumnObject(column);
        if (object && (object->kind() == RVGobKind::TableBlob || object->kind() == RVGobKind::InkPicture))
            objects[static_cast<std::size_t>(column) - 1] = object;
    }
    return objects;
}

// --- Writing
// ------------------------------------------------------------------------------------------------------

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
            else if constexpr (std::is_same_v<Value, RVDateTime>)
                blob.writeDateTime(given);
            else if constexpr (std::is_same_v<Value, RVDecimal>)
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

void writeRow(RV_MI_DATA_BLOB& blob, const RowSet& rows, const RVRowRecord& row,
              const std::vector<const RVGob*>& blobObjects) {
    const RowChanges* changes = rows.changesIfAny(row);
    std::uint32_t origin = changes && changes->originEntry != 0 ? changes->originRow : row.id;
    blob.writeUShort(statusOf(row));
    blob.writeULong(row.id);
    blob.writeULong(origin);
    blob.writeULong(changes ? changes->count : 0);
    blob.writeULong(changes ? changes->originEntry : 0);
    if (row.isUpdated) return blob.writeByte(Marker);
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
        if (!rows.hasOriginal(row, column)) {
            blob.writeByte(NoOriginal);
            continue;
        }
        CellValue original = rows.value(row, column, CellVersion::Original);
        blob.writeByte(isNull(original) ? OriginalNull : Original);
        writeValue(blob, original);
    }
}

// The database has what these rows hold, and now everybody knows: they are as retrieved.
void forgetUpdatedRows(RowSet& rows) {
    for (RVDataBuffer* buffer : {&rows.primary, &rows.filtered}) {
        for (RVRowRecord* row : *buffer) {
            if (!row->isUpdated) continue;
            rows.freeOriginals(*row);
            setStatus(*row, 0);
        }
    }
    std::erase_if(rows.deleted, [&](RVRowRecord* row) {
        bool known = row->isUpdated;
        if (known) rows.destroyRow(row);
        return known;
    });
}

// --- Reading
// ------------------------------------------------------------------------------------------------------

CellValue readValue(RV_MI_DATA_BLOB_ITER& reader, RVColumnType type, std::u16string& text) {
    switch (type) {
        case RVColumnType::Char: {
            auto read = reader.readString();
            if (!read) return {};
            text = std::move(*read);
            return std::u16string_view(text);
        }
        case RVColumnType::Number:
            return reader.readDouble();
        case RVColumnType::Real:
            return reader.readReal();
        case RVColumnType::Long:
            return static_cast<std::int32_t>(reader.readULong());
        case RVColumnType::ULong:
            return reader.readULong();
        case RVColumnType::Decimal:
            return reader.readDecimal();
        default:
            return reader.readDateTime();
    }
}

// Reads a whole blob into rows of its own, without touching those of the control.
class BlobReader {
 public:
    struct Record {
        RVRowRecord* row;  // in `rows`; none for a mark without values
        std::uint16_t status;
        std::uint32_t originRow, originEntry;
        RVBuffer buffer;
    };

    BlobReader(const RVInstance& instance, std::span<const std::byte> bytes)
        : instance_(instance), blobObjects_(findBlobObjects(instance)), reader_(bytes) {
        for (int column = 1; column <= table().columnCount(); ++column)
            rows.addColumn(table().column(column).type, table().column(column).length);
    }
    ~BlobReader() {
        for (const Record& record : records)
            if (record.row) rows.destroyRow(record.row);
    }

    int read() {
        constexpr int damaged = -1, otherColumns = -3;
        if (!nextTextIs(blobTag)) return damaged;
        auto version = reader_.readString();
        const Version* known = std::find_if(
            std::begin(versions), std::end(versions),
            [&](const Version& candidate) { return version && equalCaseBlind(*version, candidate.text); });
        if (known == std::end(versions)) return damaged;
        if (!columnsFit()) return reader_.failed() ? damaged : otherColumns;
        if (!readOrigins()) return damaged;
        for (const Section& section : sections) {
            if (!nextTextIs(section.name)) return damaged;
            for (std::uint32_t count = reader_.readULong(); count > 0 && !reader_.failed(); --count)
                readRow(section.buffer, known->marksOriginals);
        }
        return reader_.failed() ? damaged : 0;
    }

    RowSet rows;
    std::vector<Record> records;
    std::vector<RowOrigin> origins;

 private:
    const RVTableBlock& table() const { return *instance_.table; }

    bool nextTextIs(std::u16string_view expected) {
        auto text = reader_.readString();
        return text && equalCaseBlind(*text, expected);
    }

    bool columnsFit() {
        auto family = [](std::uint32_t type) {
            return type == static_cast<std::uint32_t>(RVColumnType::Date)
                       ? static_cast<std::uint32_t>(RVColumnType::DateTime)
                       : type;
        };
        if (reader_.readULong() != static_cast<std::uint32_t>(table().columnCount()) + 1) return false;
        if (reader_.readULong() != headEntryType || reader_.readULong() != headEntrySize) return false;
        for (int column = 1; column <= table().columnCount(); ++column)
            if (family(reader_.readULong()) !=
                family(static_cast<std::uint32_t>(table().column(column).type)))
                return false;
        return true;
    }

    bool readOrigins() {
        std::uint32_t count = reader_.readULong();
        constexpr std::size_t entrySize = 12;
        if (reader_.failed() || count > reader_.remaining() / entrySize) return false;
        for (; count > 0; --count) {
            RowOrigin& origin = origins.emplace_back();
            origin.owner = reader_.readULong();
            origin.changes = reader_.readULong();
            origin.savedChanges = reader_.readULong();
        }
        return true;
    }

    void readRow(RVBuffer buffer, bool marksOriginals) {
        Record record{};
        record.buffer = buffer;
        record.status = reader_.readUShort();
        reader_.skip(4);  // the sender's own row id
        record.originRow = reader_.readULong();
        reader_.skip(4);  // how often the row was changed
        record.originEntry = reader_.readULong();
        if (reader_.failed()) return;
        if (!(record.status & Updated)) record.row = rows.newRow();
        records.push_back(record);
        if (!record.row) {
            reader_.skip(1);
            return;
        }
        for (int column = 1; column <= rows.columnCount() && !reader_.failed(); ++column) {
            RVColumnType type = rows.columnType(column);
            bool isBlob = type == RVColumnType::Blob || type == RVColumnType::LargeValue;
            if (isBlob)
                marksOriginals ? readBlobCell(*record.row, column) : skipOldBlobCell();
            else if (marksOriginals)
                readCell(*record.row, column, type);
            else
                readOldCell(*record.row, column, type);
        }
    }

    void readCell(RVRowRecord& row, int column, RVColumnType type) {
        if (type == RVColumnType::Timestamp) return;
        std::u16string text;
        std::uint8_t mark = reader_.readByte();
        if (mark == Current) rows.storeValue(row, column, readValue(reader_, type, text));
        if (mark > CurrentNull) return fail();
        mark = reader_.readByte();
        if (mark == Original)
            rows.setOriginal(row, column, readValue(reader_, type, text));
        else if (mark == OriginalNull)
            rows.setOriginal(row, column, {});
        else if (mark != NoOriginal)
            fail();
    }

    void readOldCell(RVRowRecord& row, int column, RVColumnType type) {
        std::u16string text;
        bool present = reader_.readByte() == 0;
        if (type == RVColumnType::Timestamp) return;
        if (present) rows.storeValue(row, column, readValue(reader_, type, text));
        if (reader_.readByte() == 0) rows.setOriginal(row, column, readValue(reader_, type, text));
    }

    void readBlobCell(RVRowRecord& row, int column) {
        if (!blobObjects_[static_cast<std::size_t>(column) - 1]) return;
        std::uint8_t mark = reader_.readByte();
        std::uint32_t length = reader_.readULong();
        if (mark != Current) return;
        if (length < 4 || length > reader_.remaining()) return fail();
        reader_.skip(4);
        std::span<const std::byte> content = reader_.readBytes(length - 4);
        reader_.skip(1);
        RVBlobValue& value = *rows.storeBlob(row, column);
        value.bytes.assign(content.begin(), content.end());
        value.changed = true;
    }

    void skipOldBlobCell() {
        for (int version = 0; version < 2; ++version)
            if (reader_.readByte() == 0) reader_.readCountedBytes();
    }

    void fail() { reader_.skip(reader_.remaining() + 1); }

    const RVInstance& instance_;
    std::vector<const RVGob*> blobObjects_;
    RV_MI_DATA_BLOB_ITER reader_;
};

// --- Merging
// ------------------------------------------------------------------------------------------------------

class RowMerger {
 public:
    RowMerger(RowSet& rows, const std::vector<std::uint32_t>& places) : rows_(rows), places_(places) {
        for (const Section& section : sections)
            for (RVRowRecord* row : rows_.buffer(section.buffer)) {
                const RowChanges* changes = rows_.changesIfAny(*row);
                std::uint32_t entry = changes ? changes->originEntry : 0;
                known_.emplace(key(entry, entry != 0 ? changes->originRow : row->id),
                               Place{row, section.buffer});
            }
    }

    void merge(const BlobReader& blob, const BlobReader::Record& record) {
        std::uint32_t entry = record.originEntry < places_.size() ? places_[record.originEntry] : 0;
        auto found = known_.find(key(entry, record.originRow));
        if (record.status & Updated) {
            // The sender's database has the row as it is here.
            if (found != known_.end() && found->second.buffer == record.buffer)
                found->second.row->isUpdated = true;
            return;
        }
        RVRowRecord* row = found == known_.end() ? nullptr : found->second.row;
        if (!row) {
            row = newRow(entry, record.originRow);
            known_.emplace(key(entry, record.originRow), Place{row, record.buffer});
            takeValues(*row, blob, record);
            place(row, record.buffer);
        } else if (found->second.buffer == record.buffer) {
            takeValues(*row, blob, record);
            ++rows_.changes(*row).count;
        } else {
            std::erase(rows_.buffer(found->second.buffer), row);
            found->second.buffer = record.buffer;
            place(row, record.buffer);
        }
        setStatus(*row, record.status);
    }

 private:
    struct Place {
        RVRowRecord* row;
        RVBuffer buffer;
    };

    static std::uint64_t key(std::uint32_t entry, std::uint32_t row) {
        return std::uint64_t{entry} << 32 | row;
    }

    RVRowRecord* newRow(std::uint32_t entry, std::uint32_t originRow) {
        // A row of the control that this one mirrors keeps its id, by which it is found again.
        if (entry == 0) return rows_.newRow(originRow);
        RVRowRecord* row = rows_.newRow();
        RowChanges& changes = rows_.changes(*row);
        changes.originEntry = entry;
        changes.originRow = originRow;
        return row;
    }

    void takeValues(RVRowRecord& to, const BlobReader& blob, const BlobReader::Record& record) {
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

    // New rows of the data come at the end; others behind those that were there, each before the last one.
    void place(RVRowRecord* row, RVBuffer code) {
        RVDataBuffer& buffer = rows_.buffer(code);
        if (code == RVBuffer::Primary) return buffer.push_back(row);
        std::size_t& start = starts_[static_cast<std::size_t>(code)];
        if (start == none) start = buffer.size();
        buffer.insert(buffer.begin() + static_cast<std::ptrdiff_t>(std::min(start, buffer.size())), row);
    }

    static constexpr std::size_t none = static_cast<std::size_t>(-1);
    RowSet& rows_;
    const std::vector<std::uint32_t>& places_;
    std::unordered_map<std::uint64_t, Place> known_;
    std::size_t starts_[3] = {none, none, none};
};

}  // namespace

ChangeBlob rvWriteChangeBlob(RVInstance& instance) {
    RowSet& rows = instance.table->data();
    ChangeBlob result;
    auto count = [&](const RVDataBuffer& buffer) {
        return static_cast<std::uint32_t>(std::count_if(
            buffer.begin(), buffer.end(), [](const RVRowRecord* row) { return statusOf(*row) != 0; }));
    };
    for (const Section& section : sections)
        result.rows += static_cast<int>(count(rows.buffer(section.buffer)));
    if (result.rows == 0) return result;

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
        blob.writeULong(count(buffer));
        for (RVRowRecord* row : buffer)
            if (statusOf(*row) != 0) writeRow(blob, rows, *row, blobObjects);
    }
    forgetUpdatedRows(rows);
    result.bytes.assign(blob.content().begin(), blob.content().end());
    return result;
}

int rvApplyChangeBlob(RVInstance& instance, std::span<const std::byte> bytes) {
    BlobReader blob(instance, bytes);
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
    for (const BlobReader::Record& record : blob.records) merger.merge(blob, record);
    forgetUpdatedRows(rows);

    rvTableResort(instance);
    if (instance.table->source.filter) rvFilterApply(instance);
    rvGroupsRecalc(instance);
    rowsReplaced(instance);
    return 0;
}

}  // namespace rowvane
