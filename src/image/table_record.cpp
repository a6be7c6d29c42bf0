#include <algorithm>

#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/rows/table_block.h"
#include "data/editing/item.h"
#include "data/retrieve/table_column.h"
#include "data/retrieve/table_statement.h"
#include "expr/depends.h"
#include "image/definition_records.h"
#include "image/record_layout.h"

namespace rowvane {

namespace {

using As = StoredAs;

// The record begins with the data source, followed by one entry for each column. The first entry describes
// the rows.
constexpr std::size_t headSize = 304, entrySize = 68, methodsSize = 12, methodSize = 12, argumentSize = 20,
                      filterSize = 38;
constexpr std::size_t sortOffset = 4, referencesOffset = 8, argumentsOffset = 12, keysOffset = 16,
                      updateTableOffset = 20, methodsOffset = 24, rowReadersOffset = 52, textOffset = 108,
                      oleClassOffset = 172, oleNameOffset = 176, rowCountOffset = 200, rowsOffset = 204,
                      crosstabDataOffset = 220, objectsPerRowOffset = 224, entryCountOffset = 234,
                      largeValuesOffset = 238, freeEntriesOffset = 240, allocatedOffset = 242,
                      filterOffset = 256, kindOffset = 292, filterTextOffset = 30;
constexpr std::size_t readersOffset = 0, blobObjectOffset = 8, databaseNameOffset = 16, idOffset = 52,
                      lengthOffset = 56, typeOffset = 62, decimalsOffset = 63, flagsOffset = 64;
constexpr std::uint16_t freeFlag = 0x2000, criteriaFlag = 0x0400;
constexpr std::uint8_t rowHeaderType = 16;
constexpr std::uint32_t rowHeaderSize = 26;
constexpr RVColumnType argumentTypes[] = {RVColumnType::Char, RVColumnType::Number, RVColumnType::DateTime,
                                          RVColumnType::Date, RVColumnType::Time,   RVColumnType::Decimal};
constexpr std::u16string_view procedureTable = u"Stored Procedure";

constexpr StoredField source[] = {
    {updateTableOffset, u"updatetable"},
    {44, u"data.storage", As::UShort},
    {144, u"language"},
    {168, u"sort.sequence"},
    {246, u"updatewhere", As::UShort},
    {248, u"retrieve.asneeded", As::LongBits, 0x08000000},
    {248, u"updatekeyinplace", As::LongBits, 0x40000000},
};
constexpr StoredField column[] = {
    {12, u"name"},
    {databaseNameOffset, u"dbname"},
    {20, u"dbalias"},
    {24, u"compute"},
    {28, u"initial"},
    {32, u"values"},
    {40, u"validation"},
    {44, u"validationmsg"},
    {flagsOffset, u"key", As::ShortBits, 0x8000},
    {flagsOffset, u"update", As::ShortBits, 0x4000},
    {flagsOffset, u"updatewhereclause", As::ShortBits, 0x0800, 0},
    {flagsOffset, u"criteria.dialog", As::ShortBits, criteriaFlag},
    {flagsOffset, u"identity", As::ShortBits, 0x0200},
    {flagsOffset, u"binaryhex", As::ShortBits, 0x0080},
};

const RecordLayout& sourceLayout() {
    static const RecordLayout layout(sourceAttributes(), headSize, {{0, source}});
    return layout;
}
const RecordLayout& columnLayout() {
    static const RecordLayout layout(columnAttributes(), entrySize, {{0, column}});
    return layout;
}

constexpr std::size_t entryOffset(int number) {
    return headSize + entrySize * static_cast<std::size_t>(number);
}

// Writes a count, followed by entries of the same size.
template <typename List, typename Write>
std::uint32_t writeList(RVImageSaveContext& blocks, const List& list, std::size_t entry, Write write) {
    if (list.empty()) return 0;
    const StoredBlock block = blocks.rvImageOutBlock(4 + entry * list.size());
    block.put<std::uint16_t>(0, static_cast<std::uint16_t>(list.size()));
    std::size_t offset = 4;
    for (const auto& each : list) {
        write(block, offset, each);
        offset += entry;
    }
    return block.number;
}

template <typename Read>
void readList(RVImageLoadContext& context, std::uint32_t number, std::size_t entry, Read read) {
    const ImageRecord record = context.take(number, 4);
    const std::size_t count = record.get<std::uint16_t>(0);
    if (record && record.size() < 4 + entry * count) return context.fail();
    for (std::size_t i = 0; i < count && !context.failed(); ++i) read(record, 4 + entry * i);
}

// --- Columns

// Returns the size of a value. Strings include a terminating zero.
std::uint32_t storedLength(const RVColumnDef& column) {
    return static_cast<std::uint32_t>(column.type == RVColumnType::Char ? column.length + 1
                                                                        : valueSize(column.type));
}

bool isStoredType(std::uint8_t type) {
    constexpr std::uint8_t none = 9;
    return type >= static_cast<std::uint8_t>(RVColumnType::Char) &&
           type <= static_cast<std::uint8_t>(RVColumnType::ULong) && type != none;
}
bool isLargeValue(const RVColumnDef& column) {
    return column.type == RVColumnType::Blob || column.type == RVColumnType::LargeValue;
}

void writeColumn(ImageWriter& writer, const StoredBlock& record, int number) {
    RVColumnDef& column = writer.instance.table->column(number);
    const StoredBlock entry = record.part(entryOffset(number));
    if (column.destroyed) return entry.put<std::uint16_t>(flagsOffset, freeFlag);
    columnLayout().write(writer.expressions, entry, &column);
    // An empty database name differs from a missing one.
    if (column.databaseName.empty() && !column.compute)
        entry.put<std::uint32_t>(databaseNameOffset, writer.blocks.rvImageOutString({}));
    entry.put<std::uint32_t>(idOffset, static_cast<std::uint32_t>(number));
    entry.put<std::uint32_t>(lengthOffset, storedLength(column));
    entry.put<std::uint8_t>(typeOffset, static_cast<std::uint8_t>(column.type));
    if (column.type == RVColumnType::Decimal)
        entry.put<std::uint8_t>(decimalsOffset, static_cast<std::uint8_t>(column.length));
}

RVColumnDef readColumn(RVImageLoadContext& context, const ImageRecord& entry) {
    RVColumnDef column;
    columnLayout().read(context, entry, &column);
    column.destroyed = (entry.get<std::uint16_t>(flagsOffset) & freeFlag) != 0;
    const auto type = entry.get<std::uint8_t>(typeOffset);
    if (column.destroyed) return column;
    if (!isStoredType(type)) context.fail();
    column.type = static_cast<RVColumnType>(type);
    const std::uint32_t length = entry.get<std::uint32_t>(lengthOffset);
    if (column.type == RVColumnType::Char)
        column.length = static_cast<std::int32_t>(std::clamp<std::uint32_t>(length, 1, INT32_MAX)) - 1;
    if (column.type == RVColumnType::Decimal)
        column.length = std::min<int>(entry.get<std::uint8_t>(decimalsOffset), Decimal::mostDecimals);
    return column;
}

std::uint32_t writeKeys(RVImageSaveContext& blocks, const std::vector<int>& columns) {
    if (columns.empty()) return 0;
    const StoredBlock list = blocks.rvImageOutBlock(2 * (columns.size() + 1));
    list.put<std::uint16_t>(0, static_cast<std::uint16_t>(columns.size()));
    for (std::size_t i = 0; i < columns.size(); ++i)
        list.put<std::uint16_t>(2 * (i + 1), static_cast<std::uint16_t>(columns[i]));
    return list.number;
}

// --- Update methods

constexpr std::uint16_t originalVersion = 4, newVersion = 5;

std::uint32_t writeMethod(ImageWriter& writer, const RVUpdateMethod& method) {
    if (!method.given) return 0;
    RVImageSaveContext& blocks = writer.blocks;
    const StoredBlock record = blocks.rvImageOutBlock(methodSize);
    record.put<std::uint16_t>(0, method.procedure);
    record.put<std::uint32_t>(4, blocks.rvImageOutString(method.name));
    const auto writeArgument = [&](const StoredBlock& list, std::size_t offset, const RVMethodArg& argument) {
        list.put<std::uint8_t>(offset, static_cast<std::uint8_t>(argument.source));
        list.put<std::uint8_t>(offset + 1, static_cast<std::uint8_t>(argument.direction));
        list.put<std::uint16_t>(offset + 2, static_cast<std::uint16_t>(argument.columnNumber));
        list.put<std::uint16_t>(offset + 4, argument.original ? originalVersion : newVersion);
        list.put<std::uint32_t>(offset + 8, blocks.stringOrNone(argument.column));
        list.put<std::uint32_t>(offset + 12, blocks.rvImageOutString(argument.name));
        list.put<std::uint32_t>(offset + 16, writer.expressions.rvImageOutExpr(argument.expression));
    };
    record.put<std::uint32_t>(8, writeList(blocks, method.arguments, argumentSize, writeArgument));
    return record.number;
}

void readMethod(RVImageLoadContext& context, std::uint32_t number, RVUpdateMethod& method) {
    const ImageRecord record = context.take(number, methodSize);
    if (!record) return;
    method.given = true;
    method.procedure = record.get<std::uint16_t>(0) != 0;
    method.name = context.rvImageInString(record.block(4));
    readList(context, record.block(8), argumentSize, [&](const ImageRecord& list, std::size_t offset) {
        using Source = RVMethodArg::Source;
        using Direction = RVMethodArg::Direction;
        RVMethodArg& argument = method.arguments.emplace_back();
        const auto from = static_cast<Source>(list.get<std::uint8_t>(offset));
        const auto direction = static_cast<Direction>(list.get<std::uint8_t>(offset + 1));
        if (from == Source::Column || from == Source::Compute || from == Source::Expression)
            argument.source = from;
        if (direction == Direction::Out || direction == Direction::InOut) argument.direction = direction;
        argument.original = list.get<std::uint16_t>(offset + 4) == originalVersion;
        argument.column = context.rvImageInString(list.block(offset + 8));
        argument.name = context.rvImageInString(list.block(offset + 12));
        argument.expression = context.rvImageInExpr(list.block(offset + 16), RootKind::Any);
        if (argument.source == Source::Expression && !argument.expression) context.fail();
    });
}

std::uint32_t writeMethods(ImageWriter& writer) {
    const RVTableSource& table = writer.instance.table->source;
    const RVUpdateMethod* methods[] = {&table.deleteMethod, &table.insertMethod, &table.updateMethod};
    if (std::ranges::none_of(methods, &RVUpdateMethod::given)) return 0;
    const StoredBlock record = writer.blocks.rvImageOutBlock(methodsSize);
    for (std::size_t i = 0; i < std::size(methods); ++i)
        record.put<std::uint32_t>(4 * i, writeMethod(writer, *methods[i]));
    return record.number;
}

// --- Rows

std::uint32_t writeValue(RVImageSaveContext& blocks, const RVTableBlock& table, const RVRowRecord& row,
                         int number) {
    const RVColumnDef& column = table.column(number);
    if (column.destroyed || column.compute || isLargeValue(column) || table.isNull(row, number)) return 0;
    if (column.type == RVColumnType::Char || column.type == RVColumnType::Timestamp)
        return blocks.rvImageOutString(table.text(row, number));
    const StoredBlock value = blocks.rvImageOutBlock(storedLength(column));
    switch (column.type) {
        case RVColumnType::DateTime:
        case RVColumnType::Date:
        case RVColumnType::Time:
            value.putDateTime(0, table.dateTime(row, number));
            break;
        case RVColumnType::Decimal:
            value.putDecimal(0, table.decimal(row, number));
            break;
        case RVColumnType::Real:
            value.put<float>(0, static_cast<float>(table.number(row, number)));
            break;
        case RVColumnType::Long:
            value.put<std::int32_t>(0, static_cast<std::int32_t>(table.number(row, number)));
            break;
        case RVColumnType::ULong:
            value.put<std::uint32_t>(0, static_cast<std::uint32_t>(table.number(row, number)));
            break;
        default:
            value.put<double>(0, table.number(row, number));
            break;
    }
    return value.number;
}

void writeRows(ImageWriter& writer, const StoredBlock& record) {
    const RVTableBlock& table = *writer.instance.table;
    const auto count = static_cast<std::size_t>(table.rowCount());
    if (writer.instance.running || count == 0) return;
    const StoredBlock rows = writer.blocks.rvImageOutBlock(4 * count);
    record.put<std::uint32_t>(rowCountOffset, static_cast<std::uint32_t>(count));
    record.put<std::uint32_t>(rowsOffset, rows.number);
    for (std::size_t index = 0; index < count; ++index) {
        const StoredBlock row =
            writer.blocks.rvImageOutBlock(4 * (static_cast<std::size_t>(table.columnCount()) + 1));
        rows.put<std::uint32_t>(4 * index, row.number);
        for (int column = 1; column <= table.columnCount(); ++column)
            row.put<std::uint32_t>(
                4 * static_cast<std::size_t>(column),
                writeValue(writer.blocks, table, *table.row(static_cast<int>(index)), column));
    }
}

CellValue readValue(RVImageLoadContext& context, const RVColumnDef& column, std::uint32_t number,
                    std::u16string& text) {
    if (number == 0 || column.destroyed || isLargeValue(column)) return {};
    if (column.type == RVColumnType::Char || column.type == RVColumnType::Timestamp)
        return text = context.rvImageInString(number);
    const ImageRecord value = context.take(number, storedLength(column));
    switch (column.type) {
        case RVColumnType::DateTime:
        case RVColumnType::Date:
        case RVColumnType::Time:
            return value.dateTime(0);
        case RVColumnType::Decimal:
            return value.decimal(0);
        case RVColumnType::Real:
            return value.get<float>(0);
        case RVColumnType::Long:
            return value.get<std::int32_t>(0);
        case RVColumnType::ULong:
            return value.get<std::uint32_t>(0);
        default:
            return value.get<double>(0);
    }
}

// The stored rows contain computed columns, which the table no longer has.
void readRows(RVImageLoadContext& context, const ImageRecord& record) {
    RVTableBlock& table = *context.syntax.instance.table;
    const std::vector<int>& columns = context.syntax.columnNumbers;
    const std::size_t count = record.get<std::uint32_t>(rowCountOffset);
    const ImageRecord rows = context.take(record.block(rowsOffset), 4);
    if (!rows || count == 0) return;
    if (rows.size() / 4 < count) return context.fail();
    RowSet& set = table.ownRows();
    std::u16string text;
    for (std::size_t index = 0; index < count; ++index) {
        const ImageRecord values = context.take(rows.block(4 * index), 4 * (columns.size() + 1));
        if (!values) return context.fail();
        RVRowRecord* row = set.newRow();
        set.primary.push_back(row);
        for (std::size_t i = 0; i < columns.size(); ++i) {
            if (columns[i] < 0) continue;
            const CellValue value =
                readValue(context, table.column(columns[i]), values.block(4 * (i + 1)), text);
            if (!isNull(value) && !set.storeValue(*row, columns[i], value)) return context.fail();
        }
    }
    set.areOfDefinition = true;
}

// --- Dependencies

std::uint32_t rvImageOutObjectRefList(ImageWriter& writer, const RVDependencies::Readers& readers) {
    constexpr std::uint16_t namesRowMark = 0x8000;
    StoredBlock last;
    // The newest entry is the first in the list.
    for (const RVDependencies::Reader& reader : readers) {
        const StoredBlock node = writer.blocks.rvImageOutBlock(16);
        node.put<std::uint32_t>(0, last.number);
        if (last.number != 0) last.put<std::uint32_t>(4, node.number);
        node.put<std::uint32_t>(8, writer.objects[reader.object]);
        if (reader.namesRow) node.put<std::uint16_t>(14, namesRowMark);
        last = node;
    }
    return last.number;
}

}  // namespace

std::uint32_t writeSortKeys(ExpressionWriter& writer, const std::vector<SortKey>& keys) {
    constexpr std::uint8_t descending = 1, codeOrder = 2;
    return writeList(
        writer.blocks, keys, 8, [&](const StoredBlock& list, std::size_t offset, const SortKey& key) {
            list.put<std::uint32_t>(offset, writer.rvImageOutExpr(key.expression));
            list.put<std::uint8_t>(offset + 4, static_cast<std::uint8_t>((key.descending ? descending : 0) |
                                                                         (key.codeOrder ? codeOrder : 0)));
        });
}

std::vector<SortKey> readSortKeys(RVImageLoadContext& context, std::uint32_t number) {
    std::vector<SortKey> stored;
    readList(context, number, 8, [&](const ImageRecord& list, std::size_t offset) {
        RVImageLoadContext::Source source = context.sourceOf(list.block(offset));
        const std::uint8_t order = list.get<std::uint8_t>(offset + 4);
        auto expression = std::make_shared<RVExprRoot>(RootKind::Text, std::move(source.text));
        expression->placeholder = source.isWaiting;
        stored.push_back({std::move(expression), (order & 1) != 0, (order & 2) != 0});
    });
    if (stored.empty() || context.failed()) return {};
    return sortOf(context.syntax, sortText(stored)).value_or(std::vector<SortKey>());
}

StoredBlock rvTableImageOut(ImageWriter& writer) {
    RVInstance& instance = writer.instance;
    RVTableBlock& table = *instance.table;
    RVTableSource& from = table.source;
    RVImageSaveContext& blocks = writer.blocks;
    const int columns = table.columnCount();
    const StoredBlock record = blocks.rvImageOutBlock(entryOffset(columns + 1));

    sourceLayout().write(writer.expressions, record, &from);
    record.put<std::uint32_t>(sortOffset, writeSortKeys(writer.expressions, from.sort));
    record.put<std::uint32_t>(
        referencesOffset,
        writeList(
            blocks, from.references, 8,
            [&](const StoredBlock& list, std::size_t offset, const RVTableSource::Reference& reference) {
                list.put<std::uint32_t>(offset, blocks.rvImageOutString(reference.text));
                list.put<std::uint16_t>(offset + 4, static_cast<std::uint16_t>(reference.argument));
            }));
    record.put<std::uint32_t>(
        argumentsOffset,
        writeList(blocks, from.arguments, 8,
                  [&](const StoredBlock& list, std::size_t offset, const RVArgument& argument) {
                      list.put<std::uint32_t>(offset, blocks.rvImageOutString(argument.name));
                      list.put<std::uint16_t>(offset + 4, static_cast<std::uint16_t>(argument.type));
                      list.put<std::uint16_t>(offset + 6, argument.list);
                  }));
    const std::uint32_t methods = writeMethods(writer);
    record.put<std::uint32_t>(methodsOffset, methods);
    if (methods != 0 && from.updateTable.empty())
        record.put<std::uint32_t>(updateTableOffset, blocks.rvImageOutString(procedureTable));
    if (from.kind == RVTableSource::Kind::Retrieve || from.kind == RVTableSource::Kind::Procedure)
        record.put<std::uint32_t>(textOffset, blocks.rvImageOutString(from.text));
    record.put<std::uint32_t>(oleClassOffset, blocks.stringOrNone(instance.oleClientClass));
    record.put<std::uint32_t>(oleNameOffset, blocks.stringOrNone(instance.oleClientName));
    record.put<std::uint32_t>(
        crosstabDataOffset,
        writeList(blocks, from.crosstabData, 4,
                  [&](const StoredBlock& list, std::size_t offset, const std::u16string& text) {
                      list.put<std::uint32_t>(offset, blocks.stringOrNone(text));
                  }));
    if (from.filter) {
        const StoredBlock filter = blocks.rvImageOutBlock(filterSize);
        filter.put<std::uint32_t>(filterTextOffset, writer.expressions.rvImageOutExpr(from.filter));
        record.put<std::uint32_t>(filterOffset, filter.number);
    }
    record.put<std::uint8_t>(kindOffset, static_cast<std::uint8_t>(from.kind));

    const StoredBlock rowHeader = record.part(entryOffset(0));
    rowHeader.put<std::uint8_t>(typeOffset, rowHeaderType);
    rowHeader.put<std::uint32_t>(lengthOffset, rowHeaderSize);
    std::vector<int> keys;
    int largeValues = 0, freeEntries = 0;
    for (int number = 1; number <= columns; ++number) {
        writeColumn(writer, record, number);
        const RVColumnDef& column = table.column(number);
        if (column.key) keys.push_back(number);
        if (column.criteriaDialog) rowHeader.set<std::uint16_t>(flagsOffset, criteriaFlag);
        largeValues += isLargeValue(column);
        freeEntries += column.destroyed;
    }
    record.put<std::uint32_t>(keysOffset, writeKeys(blocks, keys));
    record.put<std::uint16_t>(objectsPerRowOffset, 1);
    for (std::size_t offset : {entryCountOffset, allocatedOffset})
        record.put<std::uint16_t>(offset, static_cast<std::uint16_t>(columns + 1));
    record.put<std::uint16_t>(largeValuesOffset, static_cast<std::uint16_t>(largeValues));
    record.put<std::uint16_t>(freeEntriesOffset, static_cast<std::uint16_t>(freeEntries));
    writeRows(writer, record);
    return record;
}

void writeReaders(ImageWriter& writer, const StoredBlock& instanceRecord, const StoredBlock& table) {
    constexpr std::size_t pageOffset = 328, timeOffset = 332, currentRowOffset = 748;
    RVInstance& instance = writer.instance;
    RVDependencies& readers = rvDependencies(instance);
    const auto write = [&](const StoredBlock& record, std::size_t offset,
                           const RVDependencies::Readers& list) {
        record.put<std::uint32_t>(offset, rvImageOutObjectRefList(writer, list));
    };
    write(instanceRecord, pageOffset, readers.page);
    write(instanceRecord, timeOffset, readers.time);
    write(instanceRecord, currentRowOffset, readers.currentRow);
    write(table, rowReadersOffset, readers.rows);
    for (int number = 1; number <= instance.table->columnCount(); ++number) {
        const StoredBlock entry = table.part(entryOffset(number));
        write(entry, readersOffset, readers.ofColumn(number));
        const RVGob* object =
            isLargeValue(instance.table->column(number)) ? instance.findColumnObject(number) : nullptr;
        if (object && object->largeValueSource())
            entry.put<std::uint32_t>(blobObjectOffset, writer.objects[object]);
    }
}

void rvTableImageIn(RVImageLoadContext& context, std::uint32_t number) {
    const ImageRecord record = context.take(number, entryOffset(1));
    const int entries = record.get<std::int16_t>(entryCountOffset);
    if (entries < 1 || record.size() < entryOffset(entries)) return context.fail();
    RVInstance& instance = context.syntax.instance;
    instance.table = makeOwned<RVTableBlock>();
    RVTableBlock& table = *instance.table;
    RVTableSource& source = table.source;

    // Read columns and arguments first, because expressions refer to them.
    for (int entry = 1; entry < entries; ++entry) {
        RVColumnDef column = readColumn(context, record.part(entryOffset(entry)));
        if (context.failed()) return;
        addTableColumn(context.syntax, std::move(column));
    }
    readList(context, record.block(argumentsOffset), 8, [&](const ImageRecord& list, std::size_t offset) {
        const auto type = static_cast<RVColumnType>(list.get<std::uint16_t>(offset + 4));
        if (std::ranges::find(argumentTypes, type) == std::end(argumentTypes)) return context.fail();
        source.arguments.push_back(
            {context.rvImageInString(list.block(offset)), type, list.get<std::uint16_t>(offset + 6) != 0});
    });
    sourceLayout().read(context, record, &source);
    const int kind = record.get<std::uint8_t>(kindOffset);
    source.kind = static_cast<RVTableSource::Kind>(std::clamp(kind, 1, 4));
    if (source.kind == RVTableSource::Kind::Retrieve || source.kind == RVTableSource::Kind::Procedure)
        source.text = context.rvImageInString(record.block(textOffset));
    readList(context, record.block(referencesOffset), 8, [&](const ImageRecord& list, std::size_t offset) {
        source.references.push_back({context.rvImageInString(list.block(offset)), -1});
        if (!source.references.back().text.starts_with(u':')) context.fail();
    });
    readList(context, record.block(crosstabDataOffset), 4, [&](const ImageRecord& list, std::size_t offset) {
        source.crosstabData.push_back(context.rvImageInString(list.block(offset)));
    });
    const ImageRecord methods = context.take(record.block(methodsOffset), methodsSize);
    readMethod(context, methods.block(0), source.deleteMethod);
    readMethod(context, methods.block(4), source.insertMethod);
    readMethod(context, methods.block(8), source.updateMethod);
    source.sort = readSortKeys(context, record.block(sortOffset));
    const ImageRecord filter = context.take(record.block(filterOffset), filterSize);
    source.filter = context.rvImageInExpr(filter.block(filterTextOffset), RootKind::Boolean);
    instance.oleClientClass = context.rvImageInString(record.block(oleClassOffset));
    instance.oleClientName = context.rvImageInString(record.block(oleNameOffset));
    if (context.failed() || !completeTable(table)) return context.fail();
    readRows(context, record);
}

}  // namespace rowvane
