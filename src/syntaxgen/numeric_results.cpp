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
        const bool isEnd = token.is(u"end"), isElse = token.is(u"else");
        if (cases == 1 && token.depth == 0) {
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
        const int place = static_cast<int>(column), count = static_cast<int>(names.size());
        auto expression = shrSqlSelectColumnExpr(select, place + 1, dialect_);
        // A "*" stands for several columns. Count the expressions after it from the end.
        if (!expression) expression = shrSqlSelectColumnExpr(select, place - count, dialect_);
        return isNumber(expression ? *expression : database_.quotedName(names[column]), select);
    }

 private:
    // Returns whether an expression in a select is a number for all rows.
    bool isNumber(std::u16string_view expression, std::u16string_view select) {
        const std::vector<SqlToken> tokens = readTokens(expression, dialect_);
        // "+name" is the same as "name".
        if (tokens.front().isSign(u'+')) return isNumber(expression.substr(tokens.front().end), select);
        bool calculates = false;
        int cases = 0;
        for (const SqlToken& token : tokens) {
            cases += token.is(u"case") - token.is(u"end");
            if (token.kind != SqlKind::Sign || token.depth > 0 || cases > 0) continue;
            const char16_t sign = token.text[0];
            if (sign == u'|' || sign == u'<' || sign == u'>' || sign == u'=') return false;
            calculates |= std::u16string_view(u"+-*/%").find(sign) != std::u16string_view::npos;
        }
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
            const auto as = shrSqlFindKeyword(u"as", inside, dialect_, SqlLevel::Outermost);
            const std::u16string type =
                toLower(trimSpace(std::u16string_view(inside).substr(as ? as->end : 0)));
            return contains({u"dec", u"dou", u"flo", u"int", u"num", u"rea"}, type.substr(0, 3));
        }
        if (function.empty() && shrSqlFirstWord(inside, dialect_) == u"select")
            return isNumericResult(inside, {u""}, 0);
        if (!contains({u"", u"coalesce", u"ifnull", u"iif", u"max", u"min", u"nullif"}, function))
            return false;
        std::vector<SqlSelected> parts = shrSqlSelectColumns(u"select " + inside, dialect_);
        if (function == u"iif") parts.erase(parts.begin());  // the condition
        return std::ranges::all_of(parts, isNumberOrNull, &SqlSelected::expression);
    }

    // Returns whether a column of the tables that a select reads is a number.
    bool isNumericColumn(std::u16string_view column, std::u16string_view select) {
        // The parameter "?" has no value. So describe() can't execute the statement, which could take very
        // long, and fails if the column has no declared type.
        std::u16string statement =
            rvRetrieveApplyCriteria(shrSqlSelectOther(select, column, dialect_), u"?", dialect_);
        std::ranges::replace(statement, RVTableSource::referenceMark, u'?');
        const std::unique_ptr<DbCursor> cursor = database_.openCursor();
        if (!cursor->prepare(statement)) return false;
        if (cursor->describe()) {
            const DbType type = cursor->columns().front().type;
            return type == DbType::Long || type == DbType::Double || type == DbType::Decimal;
        }
        // The column of a view can be an expression.
        const std::u16string name = toLower(shrSqlSplitColumnName(column, dialect_).column);
        return std::ranges::any_of(shrSqlParse(select, dialect_), [&](const SqlTable& table) {
            return isNumericInView(database_.quotedName(table.name), name);
        });
    }

    bool isNumericInView(const std::u16string& view, const std::u16string& column) {
        // A view can use its name for another table, and then seems to read itself, as in
        // "WITH town AS (...) SELECT name FROM town".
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
