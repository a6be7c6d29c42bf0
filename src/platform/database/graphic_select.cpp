#include "platform/database/graphic_select.h"

#include <algorithm>
#include <vector>

#include "platform/database/database.h"
#include "platform/database/sql_text.h"
#include "platform/text/lexer.h"
#include "platform/text/message_format.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

constexpr int deepestNesting = 50;

void appendSeparated(std::u16string& out, std::u16string_view separator, std::u16string_view text) {
    if (!out.empty()) out += separator;
    out += text;
}

// Removes the quotes from a name, so that ORDER and GROUP clauses can refer to a column with or without them.
std::u16string withoutQuotes(std::u16string_view name) {
    SqlColumnName parts = shrSqlSplitColumnName(name);
    if (!parts.plain) return std::u16string(name);
    std::u16string result = parts.owner;
    if (!parts.table.empty()) appendSeparated(result, u".", parts.table);
    appendSeparated(result, u".", parts.column);
    return result;
}

// The conditions of a WHERE or HAVING clause. Each is connected by the logic word of the previous one.
struct Conditions {
    std::u16string text;
    std::u16string logic;
};

class GraphicSelectReader {
 public:
    GraphicSelectReader(std::u16string_view query, const Database& database)
        : tokens_(query), database_(database) {}

    Result<std::u16string> read() {
        std::u16string sql;
        if (readUnion(sql) && tokens_.match(TokenKind::End)) return sql;
        TokenStream::Place place = tokens_.place();
        return Error{-1, *rvMessageFormat(text_id::IncorrectSyntax, {place.line, place.column})};
    }

 private:
    struct Select {
        bool distinct = false;
        std::u16string columns;
        std::u16string tables;
        std::u16string joins;
        std::u16string groups;
        Conditions where;
        Conditions having;
    };
    struct Field {
        std::u16string_view name;
        std::u16string value;
    };

    // Reads selects that are connected by UNION, and their ORDER clause.
    bool readUnion(std::u16string& sql) {
        if (++nesting_ > deepestNesting) return false;
        std::vector<std::u16string> outerColumns = std::move(columnNames_);
        columnNames_.clear();
        std::u16string order;
        if (!readSelect(sql)) return false;
        while (tokens_.peek() == TokenKind::Word) {
            if (tokens_.matchWord(u"UNION")) {
                sql += tokens_.matchWord(u"ALL") ? u" UNION ALL " : u" UNION ";
                if (!readSelect(sql)) return false;
            } else if (tokens_.matchWord(u"ORDER")) {
                if (!readOrder(order)) return false;
            } else if (!tokens_.match(TokenKind::Word) || !skipGroup()) {
                return false;
            }
        }
        if (!order.empty()) sql += u" ORDER BY " + order;
        columnNames_ = std::move(outerColumns);
        --nesting_;
        return true;
    }

    bool readSelect(std::u16string& sql) {
        if (!tokens_.matchWord(u"QFSELECT") || !tokens_.match(TokenKind::OpenParen)) return false;
        Select select;
        while (!tokens_.match(TokenKind::CloseParen)) {
            if (!readClause(select)) return false;
        }
        if (select.columns.empty()) return false;
        sql += select.distinct ? u"SELECT DISTINCT " : u"SELECT ";
        sql += select.columns;
        if (!select.tables.empty()) sql += u" FROM " + select.tables;
        std::u16string where = std::move(select.joins);
        if (where.empty()) {
            where = std::move(select.where.text);
        } else if (!select.where.text.empty()) {
            where += u" AND (" + select.where.text + u")";
        }
        if (!where.empty()) sql += u" WHERE " + where;
        if (!select.groups.empty()) sql += u" GROUP BY " + select.groups;
        if (!select.having.text.empty()) sql += u" HAVING " + select.having.text;
        return true;
    }

    bool readClause(Select& select) {
        if (tokens_.matchWord(u"DISTINCT")) return select.distinct = true;
        if (tokens_.matchWord(u"WHERE")) return readCondition(select.where);
        if (tokens_.matchWord(u"HAVING")) return readCondition(select.having);
        if (tokens_.matchWord(u"JOIN")) return readJoin(select.joins);
        if (tokens_.matchWord(u"COMPUTE")) return readName(select.columns, [](auto name) { return name; });
        if (tokens_.matchWord(u"TABLE")) {
            return readName(select.tables, [this](std::u16string_view name) { return nameToSql(name); });
        }
        if (tokens_.matchWord(u"COLUMN")) {
            return readName(select.columns, [this](std::u16string_view name) {
                columnNames_.push_back(nameToSql(name));
                return columnNames_.back();
            });
        }
        if (tokens_.matchWord(u"GROUP")) {
            return readName(select.groups, [this](std::u16string_view name) { return reference(name); });
        }
        return tokens_.match(TokenKind::Word) && skipGroup();
    }

    // Quotes a name if necessary. Expressions, numbers and quoted names aren't changed.
    std::u16string nameToSql(std::u16string_view name) const {
        auto partOfName = [](char16_t unit) {
            return unit == u'.' || unit == u' ' || unit == u'_' || unit == u'$' || isLetterOrDigit(unit);
        };
        const bool isName = std::ranges::all_of(name, partOfName) && !std::ranges::all_of(name, isDigit);
        return isName ? database_.quotedName(name) : std::u16string(name);
    }

    // Returns the column to which an ORDER or GROUP clause refers.
    std::u16string reference(std::u16string_view name) const {
        std::u16string plain = withoutQuotes(name);
        for (const std::u16string& column : columnNames_) {
            if (equalCaseBlind(withoutQuotes(column), plain)) return column;
        }
        return name.find(u' ') == std::u16string_view::npos ? nameToSql(name) : std::u16string(name);
    }

    template <typename ToSql>
    bool readName(std::u16string& list, ToSql toSql) {
        std::vector<Field> fields;
        if (!readFields(fields) || valueOf(fields, u"NAME").empty()) return false;
        appendSeparated(list, u", ", toSql(valueOf(fields, u"NAME")));
        return true;
    }

    bool readJoin(std::u16string& joins) {
        std::vector<Field> fields;
        if (!readFields(fields)) return false;
        std::u16string join =
            valueOf(fields, u"LEFT") + u' ' + valueOf(fields, u"OP") + u' ' + valueOf(fields, u"RIGHT");
        appendSeparated(joins, u" AND ", join);
        return true;
    }

    bool readCondition(Conditions& conditions) {
        std::vector<Field> fields;
        if (!readFields(fields)) return false;
        std::u16string condition;
        for (const char16_t* name : {u"EXP1", u"OP", u"EXP2", u"NEST"}) {
            std::u16string piece = valueOf(fields, name);
            if (!piece.empty()) appendSeparated(condition, u" ", piece);
        }
        std::u16string logic = conditions.logic.empty() ? u"and" : conditions.logic;
        appendSeparated(conditions.text, u' ' + logic + u' ', condition);
        conditions.logic = valueOf(fields, u"LOGIC");
        return true;
    }

    bool readOrder(std::u16string& order) {
        std::vector<Field> fields;
        if (!readFields(fields) || valueOf(fields, u"NAME").empty()) return false;
        appendSeparated(order, u", ", reference(valueOf(fields, u"NAME")));
        order += equalCaseBlind(valueOf(fields, u"ASC"), u"no") ? u" DESC" : u" ASC";
        return true;
    }

    static std::u16string valueOf(const std::vector<Field>& fields, std::u16string_view name) {
        auto found = std::ranges::find_if(
            fields, [=](const Field& field) { return equalCaseBlind(field.name, name); });
        return found == fields.end() ? std::u16string() : found->value;
    }

    // Reads "(" name = value … ")".
    bool readFields(std::vector<Field>& fields) {
        if (!tokens_.match(TokenKind::OpenParen)) return false;
        while (!tokens_.match(TokenKind::CloseParen)) {
            TokenStream::Text name = tokens_.next(TokenKind::Word);
            if (!name || !tokens_.matchOperator(u"=")) return false;
            Field& field = fields.emplace_back(Field{*name, {}});
            if (!readValue(field)) return false;
        }
        return true;
    }

    bool readValue(Field& field) {
        if (equalCaseBlind(field.name, u"NEST")) {
            bool enclosed = tokens_.match(TokenKind::OpenParen);
            field.value = u"(";
            if (!readUnion(field.value)) return false;
            field.value += u')';
            return !enclosed || tokens_.match(TokenKind::CloseParen);
        }
        for (TokenKind kind : {TokenKind::String, TokenKind::Word, TokenKind::Integer}) {
            if (TokenStream::Text value = tokens_.next(kind)) {
                field.value = *value;
                return true;
            }
        }
        return false;
    }

    // Skips clauses that have no meaning in SQL, such as ARG.
    bool skipGroup() {
        if (!tokens_.match(TokenKind::OpenParen)) return false;
        for (int depth = 1; depth > 0;) {
            TokenKind kind = tokens_.peek();
            if (kind == TokenKind::End || !tokens_.match(kind)) return false;
            if (kind == TokenKind::OpenParen) ++depth;
            if (kind == TokenKind::CloseParen) --depth;
        }
        return true;
    }

    TokenStream tokens_;
    const Database& database_;
    std::vector<std::u16string> columnNames_;  // of the selects that were read on this nesting level
    int nesting_ = 0;
};

}  // namespace

bool isGraphicSelect(std::u16string_view text) {
    return startsWithCaseBlind(text, u"QFSELECT");
}

Result<std::u16string> shrQFSelectToSql(std::u16string_view query, const Database& database) {
    return GraphicSelectReader(query, database).read();
}

}  // namespace rowvane
