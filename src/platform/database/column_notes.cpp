#include "platform/database/column_notes.h"

#include "platform/text/text.h"

namespace rowvane {

namespace {

// Returns the values of the first row, with null as an empty string. Returns an empty vector if there is no
// row or no table.
std::vector<std::u16string> firstRow(Database& database, std::u16string_view select,
                                     std::initializer_list<std::u16string_view> keys) {
    std::vector<DbParameter> parameters;
    for (std::u16string_view key : keys) parameters.push_back({.value = key, .type = DbType::Text});
    const std::unique_ptr<DbCursor> cursor = database.openCursor();
    if (!cursor->prepare(select) || !cursor->bind(parameters) || !cursor->describe()) return {};
    for (DbColumn& column : cursor->columns()) column.fetchAs = DbType::Text;
    if (!cursor->execute()) return {};
    const auto fetched = cursor->fetch();
    if (!fetched || *fetched != DbCursor::Fetched::Row) return {};
    std::vector<std::u16string> texts;
    for (const CellValue& value : cursor->row()) {
        const auto* text = std::get_if<std::u16string_view>(&value);
        texts.emplace_back(text ? *text : std::u16string_view());
    }
    return texts;
}

}  // namespace

DbColumnNotes readColumnNotes(Database& database, std::u16string_view table, std::u16string_view column) {
    const auto texts = firstRow(database,
                                u"SELECT heading, label, format, initial, edit_style, rule, attributes, "
                                u"heading_attributes, width, height FROM rowvane_columns "
                                u"WHERE lower(table_name) = lower(?) AND lower(column_name) = lower(?)",
                                {table, column});
    if (texts.empty()) return {};
    return {.heading = texts[0],
            .label = texts[1],
            .format = texts[2],
            .initial = texts[3],
            .editStyle = texts[4],
            .rule = texts[5],
            .attributes = texts[6],
            .headingAttributes = texts[7],
            .width = textToLong(texts[8]),
            .height = textToLong(texts[9])};
}

std::optional<DbEditStyle> readEditStyle(Database& database, std::u16string_view name) {
    const auto texts =
        firstRow(database, u"SELECT attributes, code_table FROM rowvane_edit_styles WHERE name = ?", {name});
    return texts.empty() ? std::nullopt : std::optional(DbEditStyle{texts[0], texts[1]});
}

std::optional<DbRule> readValidationRule(Database& database, std::u16string_view name) {
    const auto texts = firstRow(
        database,
        u"SELECT " + database.quotedName(u"condition") + u", message FROM rowvane_rules WHERE name = ?",
        {name});
    return texts.empty() ? std::nullopt : std::optional(DbRule{texts[0], texts[1]});
}

}  // namespace rowvane
