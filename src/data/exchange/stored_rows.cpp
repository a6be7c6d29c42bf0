#include "data/exchange/stored_rows.h"

#include <cmath>
#include <vector>

#include "core/attributes/text_value.h"
#include "core/attributes/value_text.h"
#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/retrieve/result_columns.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool isText(RVColumnType type) {
    return type == RVColumnType::Char || type == RVColumnType::Timestamp;
}

std::optional<CellValue> numberValue(const RVColumnDef& column, std::u16string_view digits, bool negative) {
    if (isText(column.type) || dateKindOf(column.type)) return std::nullopt;
    std::u16string text(negative ? u"-" : u"");
    text += digits;
    const CellValue value = valueOfText(text, column.type, column.length, NumberForm::Invariant).value;
    return isNull(value) ? std::nullopt : std::optional(value);
}

std::optional<CellValue> momentValue(const RVColumnDef& column, std::u16string_view text, TokenKind kind) {
    const RVColumnType written = kind == TokenKind::Date   ? RVColumnType::Date
                                 : kind == TokenKind::Time ? RVColumnType::Time
                                                           : RVColumnType::DateTime;
    const TextValue read = valueOfText(text, written, 0, NumberForm::Invariant);
    const bool isDay = column.type == RVColumnType::Date && written == RVColumnType::DateTime;
    const bool fits = read.fits && (isDay || column.type == RVColumnType::DateTime || column.type == written);
    return fits ? std::optional(read.value) : std::nullopt;
}

enum class Read : std::uint8_t { Value, End, Fault };

Read readValue(TokenStream& tokens, const RVColumnDef& column, CellValue& value) {
    auto take = [&](std::optional<CellValue> read) {
        if (read) value = *read;
        return read ? Read::Value : Read::Fault;
    };
    if (auto text = tokens.next(TokenKind::String)) {
        value = *text;
        return isText(column.type) ? Read::Value : Read::Fault;
    }
    if (auto word = tokens.next(TokenKind::Word)) {
        value = {};
        return equalCaseBlind(*word, u"null") ? Read::Value : Read::Fault;
    }
    for (TokenKind kind : {TokenKind::Date, TokenKind::Time, TokenKind::DateTime})
        if (auto text = tokens.next(kind)) return take(momentValue(column, *text, kind));
    bool negative = tokens.matchOperator(u"-");
    for (TokenKind kind : {TokenKind::Integer, TokenKind::Number, TokenKind::Decimal})
        if (auto digits = tokens.next(kind)) return take(numberValue(column, *digits, negative));
    return negative ? Read::Fault : Read::End;
}

}  // namespace

bool readStoredRows(RVSyntaxContext& context) {
    RVTableBlock& table = *context.instance.table;
    RowSet& rows = table.ownRows();
    const std::vector<int> columns = retrievedColumns(table);
    rows.clear();  // from an earlier statement
    if (columns.empty()) return true;
    RVRowRecord* row = nullptr;
    for (std::size_t next = 0;; next = (next + 1) % columns.size()) {
        CellValue value;
        Read read = readValue(context.tokens, table.column(columns[next]), value);
        if (read == Read::Fault)
            return syntaxError(
                context, u"Column '" + table.column(columns[next]).name + u"' doesn't take this value.");
        if (read == Read::End) {
            rows.areOfDefinition = true;
            return true;
        }
        if (next == 0) {
            row = rows.newRow();
            rows.primary.push_back(row);
        }
        if (!rows.storeValue(*row, columns[next], value)) return false;
        context.tokens.matchOperator(u",");
    }
}

void writeStoredRows(RVDescribeContext& context, const RowSet& rows) {
    const RVTableBlock& table = *context.instance.table;
    std::u16string& out = context.output;
    const std::vector<int> columns = retrievedColumns(table);
    out += u"data(";
    for (const RVRowRecord* record : rows.primary) {
        const RVRowRecord& row = *record;
        for (int column : columns) {
            if (rows.isNull(row, column)) {
                out += u"null ";
                continue;
            }
            switch (table.column(column).type) {
                case RVColumnType::Char:
                case RVColumnType::Timestamp:
                    appendQuotedSyntax(out, rows.text(row, column));
                    break;
                case RVColumnType::DateTime:
                    out += shrDateTimeToText(rows.dateTime(row, column), DateTimeKind::DateTime);
                    break;
                case RVColumnType::Date:
                    out += shrDateTimeToText(rows.dateTime(row, column), DateTimeKind::Date);
                    break;
                case RVColumnType::Time:
                    out += shrDateTimeToText(rows.dateTime(row, column), DateTimeKind::Time);
                    break;
                case RVColumnType::Decimal:
                    out.append(u" ").append(shrDecimalToText(rows.decimal(row, column)));
                    break;
                default: {
                    const double number = rows.number(row, column);
                    if (std::isnan(number)) {
                        out += u"null ";
                        continue;
                    }
                    out += u' ';
                    const RVColumnType type = table.column(column).type;
                    if (type == RVColumnType::Long || type == RVColumnType::ULong)
                        writeNumber(out, static_cast<std::int64_t>(number));
                    else if (std::isinf(number))  // is read as infinity again
                        out += number > 0 ? u"1e999" : u"-1e999";
                    else
                        writeDouble(out, number);
                    break;
                }
            }
            out += u',';
        }
    }
    out += u") ";
}

std::u16string definitionRows(RVInstance& instance) {
    const RowSet& rows = instance.table->definitionRows();
    if (rows.primary.empty()) return {};
    RVDescribeContext context(instance);
    writeStoredRows(context, rows);
    return std::move(context.output);
}

}  // namespace rowvane
