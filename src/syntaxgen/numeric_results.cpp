#include "syntaxgen/numeric_results.h"

#include <algorithm>
#include <initializer_list>
#include <map>
#include <memory>
#include <optional>
#include <utility>

#include "core/rows/table_source.h"
#include "data/retrieve/retrieve_statement.h"
#include "platform/database/database.h"
#include "platform/database/sql_reader.h"
#include "platform/database/sql_text.h"
#include "platform/database/table_facts.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool contains(std::initializer_list<std::u16string_view> words, std::u16string_view word) {
    return std::ranges::find(words, word) != words.end();
}

// Returns the results of an expression such as "CASE WHEN pay > 0 THEN pay ELSE 0 END".
std::vector<std::u16string_view> resultsOfCase(std::u16string_view expression,
                                               const std::vector<SqlToken>& tokens) {
    std::vector<std::u16string_view> results;
    std::optional<std::size_t> start;
    int cases = 0;
    for (const SqlToken& token : tokens) {
        if (token.depth > 0) continue;
        const bool isEnd = token.is(u"end"), isElse = token.is(u"else");
        if (cases == 1) {
            if (start && (token.is(u"when") || isElse || isEnd)) {
                results.push_back(expression.substr(*start, token.start - *start));
                start.reset();
            }
            if (token.is(u"then") || isElse) start = token.end;
        }
        cases += token.is(u"case") - isEnd;
    }
    return results;
}

class NumericResults {
 public:
    explicit NumericResults(Database& database) : database_(database), dialect_(database.features.dialect) {}

    bool isNumericResult(std::u16string_view select, const std::vector<std::u16string>& names,
                         std::size_t column) {
        const auto expression = shrSqlSelectColumnExpr(select, static_cast<int>(column) + 1,
                                                       static_cast<int>(names.size()), dialect_);
        if (!expression) return false;
        return isNumber(*expression == u"*" ? database_.quotedName(names[column]) : *expression, select);
    }

 private:
    // Returns whether an expression in a select is a number for all rows.
    bool isNumber(std::u16string_view expression, std::u16string_view select) {
        const std::vector<SqlToken> tokens = readTokens(expression, dialect_);
        // "+name" is the same as "name".
        if (tokens.front().isSign(u'+')) return isNumber(expression.substr(tokens.front().end), select);
        bool calculates = false, hasCase = false;
        int cases = 0;
        for (const SqlToken& token : tokens) {
            if (token.depth > 0) continue;
            hasCase |= token.is(u"case");
            cases += token.is(u"case") - token.is(u"end");
            if (token.kind != SqlKind::Sign || cases > 0) continue;
            const char16_t sign = token.text[0];
            if (sign == u'|' || sign == u'<' || sign == u'>' || sign == u'=') return false;
            calculates |= std::u16string_view(u"+-*/%").find(sign) != std::u16string_view::npos;
        }
        // If a column is called "end", it is unclear where the CASE expression ends.
        if (hasCase && cases != 0) return false;
        if (calculates || tokens.front().kind == SqlKind::Number) return true;

        // These expressions return one of their parts, which can be null for some rows.
        const auto isNumberOrNull = [&](std::u16string_view part) {
            return equalCaseBlind(trimSpace(part), u"null") || isNumber(part, select);
        };
        if (tokens.front().is(u"case"))
            return std::ranges::all_of(resultsOfCase(expression, tokens), isNumberOrNull);
        const auto open = std::ranges::find(tokens, SqlKind::Open, &SqlToken::kind);
        if (open == tokens.end()) return isNumericColumn(expression, select);

        const auto close = std::find_if(open, tokens.end() - 1, [](const SqlToken& token) {
            return token.kind == SqlKind::Close && token.depth == 0;
        });
        const std::u16string function = toLower(trimSpace(expression.substr(0, open->start)));
        const std::u16string inside(expression.substr(open->end, close->start - open->end));
        if (contains({u"abs", u"avg", u"ceil", u"count", u"floor", u"round", u"sum", u"total"}, function))
            return true;
        if (function == u"cast") {
            const auto as = std::find_if(
                open, close, [](const SqlToken& token) { return token.depth == 1 && token.is(u"as"); });
            return as != close && contains({u"dec", u"dou", u"flo", u"int", u"num", u"rea"},
                                           toLower(as[1].text.substr(0, 3)));
        }
        if (function.empty() && shrSqlFirstWord(inside, dialect_) == u"select") {
            // The inner select can read the tables of the WITH clause.
            const auto outer = shrSqlFindKeyword(u"select", select, dialect_, SqlLevel::Outermost);
            return isNumericResult(std::u16string(select.substr(0, outer->start)) + inside, {u""}, 0);
        }
        if (!contains({u"", u"coalesce", u"ifnull", u"iif", u"max", u"min", u"nullif"}, function))
            return false;
        std::vector<SqlSelected> parts = shrSqlSelectColumns(u"select " + inside, dialect_);
        if (function == u"iif") parts.erase(parts.begin());  // the condition
        return std::ranges::all_of(parts, isNumberOrNull, &SqlSelected::expression);
    }

    // Returns whether a column of the tables that a select reads is a number.
    bool isNumericColumn(std::u16string_view column, std::u16string_view select) {
        const std::unique_ptr<DbCursor> cursor = database_.openCursor();
        const auto prepare = [&](std::u16string_view expression) {
            // The parameter "?" has no value. So describe() can't execute the statement, which could take
            // very long, and fails if the column has no declared type.
            std::u16string statement =
                rvRetrieveApplyCriteria(shrSqlSelectOther(select, expression, dialect_), u"?", dialect_);
            std::ranges::replace(statement, RVTableSource::referenceMark, u'?');
            return static_cast<bool>(cursor->prepare(statement));
        };
        if (!prepare(column)) return false;
        if (cursor->describe()) {
            const DbType type = cursor->columns().front().type;
            return type == DbType::Long || type == DbType::Double || type == DbType::Decimal;
        }
        // The column of a view can be an expression.
        const SqlColumnName name = shrSqlSplitColumnName(column, dialect_);
        return std::ranges::any_of(shrSqlParse(select, dialect_), [&](const SqlTable& table) {
            const std::u16string& alias = table.alias.empty() ? table.name : table.alias;
            if (!name.table.empty() && !equalCaseBlind(name.table, alias)) return false;
            // An inner select or a table of the WITH clause can have the name of a view, but isn't in "main".
            return prepare(database_.quotedName(u"main." + alias + u'.' + name.column)) &&
                   isNumericInView(database_.quotedName(table.name), toLower(name.column));
        });
    }

    bool isNumericInView(const std::u16string& view, const std::u16string& column) {
        // Read each column only once: in views on views, the number of its uses can double with each view.
        const auto [known, isNew] = columnsOfViews_.try_emplace({view, column}, false);
        if (!isNew) return known->second;
        const std::u16string select = selectOfView(database_, view);
        if (select.empty()) return false;
        const std::vector<std::u16string> names = tableColumns(database_, view).written;
        const auto found = static_cast<std::size_t>(std::ranges::find(names, column) - names.begin());
        return known->second = found < names.size() && isNumericResult(select, names, found);
    }

    Database& database_;
    const SqlDialect dialect_;
    std::map<std::pair<std::u16string, std::u16string>, bool> columnsOfViews_;  // the results so far
};

}  // namespace

bool isNumericResult(std::u16string_view select, const std::vector<std::u16string>& names, std::size_t column,
                     Database& database) {
    return NumericResults(database).isNumericResult(select, names, column);
}

}  // namespace rowvane
