#include "data/blob_cells.h"

#include "core/gob.h"
#include "core/instance.h"
#include "core/table_block.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool isNameUnit(char16_t unit) {
    return unit == u'_' || unit == u'$' || unit >= 0x80 || (unit >= u'0' && unit <= u'9') ||
           (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z');
}

// The column behind the last dot of what the definition says.
std::u16string columnName(const RVTableBlock& table, int column, const Database& database) {
    const RVColumnDef& definition = table.column(column);
    std::u16string_view name = definition.databaseName.empty() ? definition.name : definition.databaseName;
    return database.quotedName(name.substr(name.rfind(u'.') + 1));
}

// Calls work(source, " WHERE …") for each object that shows a large value, until one fails.
template <typename Work>
Status forEachSource(const RVInstance& instance, const Database& database, const RVRowRecord& row,
                     Work work) {
    for (const RVBand* band : instance.bands()) {
        for (const auto& gob : band->objects()) {
            std::optional<RVGob::LargeValueSource> source = gob->largeValueSource();
            if (!source || source->column < 1 || source->column > instance.table->columnCount()) continue;
            auto key = rvBlobExpandKeyClause(instance, database, row, source->keyClause);
            if (!key) return Error{-3, stringOrNotice(text_id::BlobWriteFailed)};
            if (Status status = work(*source, u" WHERE " + *key); !status) return status;
        }
    }
    return ok();
}

}  // namespace

std::optional<std::u16string> rvBlobExpandKeyClause(const RVInstance& instance, const Database& database,
                                                    const RVRowRecord& row, std::u16string_view clause) {
    const RVTableBlock& table = *instance.table;
    std::u16string result;
    bool quoted = false;
    for (std::size_t at = 0; at < clause.size(); ++at) {
        char16_t unit = clause[at];
        // A doubled quote leaves and enters the text again.
        if (unit == u'\'') quoted = !quoted;
        char16_t next = at + 1 < clause.size() ? clause[at + 1] : u'\0';
        bool isDigit = next >= u'0' && next <= u'9';
        if (quoted || unit != u':' || (next != u'#' && (!isNameUnit(next) || isDigit || next == u'_'))) {
            result += unit;
            continue;
        }
        std::size_t start = next == u'#' ? at + 2 : at + 1, end = start;
        while (end < clause.size() && isNameUnit(clause[end])) ++end;
        std::u16string_view name = clause.substr(start, end - start);
        int column = next == u'#' ? textToLong(name) : table.findColumn(toLower(name));
        at = end - 1;
        if (column < 1 || column > table.columnCount()) continue;
        auto literal = database.literal(table.data().value(row, column));
        if (!literal) return std::nullopt;
        result += *literal;
    }
    return result;
}

bool showsBlobs(const RVInstance& instance) {
    for (const RVBand* band : instance.bands())
        for (const auto& gob : band->objects())
            if (gob->largeValueSource()) return true;
    return false;
}

Status rvBlobFetchRow(RVInstance& instance, Database& database, RVRowRecord& row) {
    return forEachSource(instance, database, row,
                         [&](const RVGob::LargeValueSource& source, const std::u16string& where) -> Status {
                             std::unique_ptr<DbCursor> cursor = database.openCursor();
                             std::u16string text = u"SELECT " +
                                                   columnName(*instance.table, source.column, database) +
                                                   u" FROM " + database.quotedName(source.table) + where;
                             if (Status status = cursor->prepare(text); !status) return status;
                             if (Status status = cursor->describe(); !status) return status;
                             if (cursor->columns().empty())
                                 return Error{-3, stringOrNotice(text_id::SelectColumnsDiffer)};
                             cursor->columns().front().fetchAs = DbType::Blob;
                             if (auto executed = cursor->execute(); !executed) return executed.error();
                             auto fetched = cursor->fetch();
                             if (!fetched) return fetched.error();
                             if (*fetched == DbCursor::Fetched::End) return ok();
                             std::span<const std::byte> bytes = cursor->blob(0);
                             if (!bytes.empty())
                                 instance.table->data()
                                     .storeBlob(row, source.column)
                                     ->bytes.assign(bytes.begin(), bytes.end());
                             return ok();
                         });
}

Status rvBlobUpdateRow(RVInstance& instance, Database& database, const RVRowRecord& row, Documents documents,
                       std::u16string& statement) {
    return forEachSource(
        instance, database, row,
        [&](const RVGob::LargeValueSource& source, const std::u16string& where) -> Status {
            const RVBlobValue* value = instance.table->data().blob(row, source.column);
            const bool isMissing = documents == Documents::OfNewRow &&
                                   equalCaseBlind(source.table, instance.table->source.updateTable);
            if (!value || !(value->changed || isMissing)) return ok();
            statement = u"UPDATE " + database.quotedName(source.table) + u" SET " +
                        columnName(*instance.table, source.column, database) + u" = ?" + where;
            DbParameter contents{.name = u":1", .type = DbType::Blob, .bytes = value->bytes};
            std::unique_ptr<DbCursor> cursor = database.openCursor();
            if (Status status = cursor->prepare(statement); !status) return status;
            if (Status status = cursor->bind({&contents, 1}); !status) return status;
            auto executed = cursor->execute();
            if (!executed) return executed.error();
            if (*executed < 1) return Error{-4, stringOrNotice(text_id::BlobWriteFailed)};
            return ok();
        });
}

void forgetBlobChanges(RVInstance& instance) {
    if (!showsBlobs(instance)) return;
    RowSet& rows = instance.table->data();
    for (const RVDataBuffer* buffer : {&rows.primary, &rows.filtered})
        for (RVRowRecord* row : *buffer)
            for (int column = 1; column <= rows.columnCount(); ++column)
                if (rows.blob(*row, column)) rows.storeBlob(*row, column)->changed = false;
}

}  // namespace rowvane
