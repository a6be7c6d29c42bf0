#include "core/rows/document_place.h"

#include "core/band.h"
#include "core/gob.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "platform/database/sql_text.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool isNameUnit(char16_t unit) {
    return unit == u'_' || unit == u'$' || unit >= 0x80 || (unit >= u'0' && unit <= u'9') ||
           (unit >= u'a' && unit <= u'z') || (unit >= u'A' && unit <= u'Z');
}

// Converts a clause such as "id = :id AND part = :#2" to the condition, with a parameter for each value of
// the row.
void rvBlobExpandKeyClause(const RVTableBlock& table, std::u16string_view clause, DocumentPlace& place) {
    bool quoted = false;
    for (std::size_t at = 0; at < clause.size(); ++at) {
        char16_t unit = clause[at];
        // A doubled quote ends the string and begins it again.
        if (unit == u'\'') quoted = !quoted;
        char16_t next = at + 1 < clause.size() ? clause[at + 1] : u'\0';
        bool isDigit = next >= u'0' && next <= u'9';
        if (quoted || unit != u':' || (next != u'#' && (!isNameUnit(next) || isDigit || next == u'_'))) {
            place.condition += unit;
            continue;
        }
        std::size_t start = next == u'#' ? at + 2 : at + 1, end = start;
        while (end < clause.size() && isNameUnit(clause[end])) ++end;
        std::u16string_view name = clause.substr(start, end - start);
        int column = next == u'#' ? textToLong(name) : table.findColumn(toLower(name));
        at = end - 1;
        if (column < 1 || column > table.columnCount()) continue;
        place.condition += u'?';
        place.keys.push_back(column);
    }
}

}  // namespace

std::u16string nameInTable(const RVColumnDef& column) {
    return std::u16string(shrSqlLastPart(column.databaseName.empty() ? column.name : column.databaseName));
}

std::shared_ptr<const DocumentPlace> rememberDocumentPlace(RVInstance& control, const RVGob& object) {
    const std::optional<RVGob::LargeValueSource> source = object.largeValueSource();
    if (!source) return nullptr;
    const RVTableBlock& table = *control.table;
    if (source->column < 1 || source->column > table.columnCount()) return nullptr;
    RVTableBlock& owner = control.table->sharePrimary ? *control.table->sharePrimary->table : *control.table;
    owner.documentPlaces.resize(static_cast<std::size_t>(table.columnCount()));
    auto& known = owner.documentPlaces[static_cast<std::size_t>(source->column) - 1];
    auto place = std::make_shared<DocumentPlace>();
    place->table = source->table;
    place->name = nameInTable(table.column(source->column));
    rvBlobExpandKeyClause(table, source->keyClause, *place);
    // The host program may have changed the table to which the rows are written.
    place->isWithRow = equalCaseBlind(source->table, owner.source.updateTable) ||
                       (known && known->isWithRow && equalCaseBlind(source->table, known->table));
    return known = place;
}

void rememberDocumentPlaces(RVInstance& control) {
    for (const RVBand* band : control.bands())
        for (const auto& object : band->objects()) rememberDocumentPlace(control, *object);
}

}  // namespace rowvane
