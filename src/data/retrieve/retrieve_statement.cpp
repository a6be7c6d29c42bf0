/*
 * Turns the text of a source, in which a mark stands for each argument, into a statement with
 * literals or bound parameters. A graphic query becomes SQL first, then the text is put on one
 * line and checked for a procedure call. After that, Builder copies it unit by unit and takes the
 * next reference at each mark. Builder shares the output and the unread rest of the text among its
 * steps, so that writing an argument can also rewrite what precedes it and skip what follows.
 * prepareStatement() hands the result to a cursor.
 */
#include "data/retrieve/retrieve_statement.h"

#include <algorithm>

#include "core/attributes/value_text.h"
#include "core/definition/describe_write.h"
#include "data/transaction.h"
#include "platform/database/graphic_select.h"
#include "platform/database/sql_reader.h"
#include "platform/database/sql_text.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

using Parameters = DbFeatures::Parameters;

// Returns the value without the parts that its type doesn't have: a date has no time, and a time has no date.
CellValue valueOf(const RetrieveArguments::Argument& argument, const RetrieveArguments::Value& value) {
    CellValue cell = cellValue(value);
    if (auto* dateTime = std::get_if<DateTime>(&cell)) {
        // Null dates, numbers and decimals all become an empty cell, so that write() handles them
        // alike.
        if (dateTime->isNull()) return {};
        if (argument.type == RVColumnType::Date) dateTime->hour = DateTime::noTime;
        if (argument.type == RVColumnType::Time) dateTime->year = DateTime::noDate;
    }
    auto* number = std::get_if<double>(&cell);
    auto* decimal = std::get_if<Decimal>(&cell);
    return (number && isNull(*number)) || (decimal && decimal->isNull()) ? CellValue() : cell;
}

class Builder {
 public:
    Builder(const RVTableSource& source, const RetrieveArguments& args, const Database& database,
            Parameters style, RetrieveStatement& statement)
        : source_(source), args_(args), database_(database), style_(style), statement_(statement) {}

    bool build(std::u16string_view text) {
        // Without an outermost FROM, or in a procedure call, this stays at the end of the text,
        // and all arguments count as being before FROM.
        std::size_t from = text.size();
        if (!statement_.procedure)
            if (auto keyword = shrSqlFindKeyword(u"from", text, dialect_, SqlLevel::Outermost))
                from = keyword->start;
        auto reference = source_.references.begin();
        for (rest_ = text; !rest_.empty();) {
            const char16_t unit = rest_.front();
            rest_.remove_prefix(1);
            if (unit != RVTableSource::referenceMark) {
                statement_.text += unit;
            } else if (reference != source_.references.end()) {
                // The mark itself is already consumed. With a mark at 7 and FROM at 9, 8 units are
                // consumed, and 8 <= 9 puts the argument before FROM.
                const bool isBeforeFrom = text.size() - rest_.size() <= from;
                if (!write((reference++)->argument, isBeforeFrom)) return false;
            }
        }
        return true;
    }

 private:
    bool write(int index, bool beforeFrom) {
        const RetrieveArguments::Argument& argument = args_.arguments[static_cast<std::size_t>(index)];
        // Lists are written as literals in every style. Passing true for beforeFrom keeps a null
        // in the list from becoming IS NULL.
        if (argument.list) {
            if (argument.values.empty()) writeEmptyList();
            for (const RetrieveArguments::Value& value : argument.values) {
                if (&value != argument.values.data()) statement_.text += u',';
                if (!writeLiteral(valueOf(argument, value), true)) return false;
            }
            return true;
        }
        CellValue value = valueOf(argument, argument.values.front());
        // With Names, values are bound everywhere. With Marks, they are bound only after FROM, and
        // with Literals nowhere.
        bool literal = style_ != Parameters::Names && (style_ == Parameters::Literals || beforeFrom);
        // A null is never bound, because only writeLiteral() can turn "= " into IS NULL.
        if (literal || isNull(value)) return writeLiteral(value, beforeFrom);
        bind(source_.arguments[static_cast<std::size_t>(index)], value);
        return true;
    }

    // Databases refuse "a IN ()", and "a NOT IN (2, NULL)" is never true. Omits the list if there are other
    // values. Otherwise, writes a condition that is false for each row, or true after NOT.
    void writeEmptyList() {
        std::u16string& text = statement_.text;
        const std::vector<SqlToken> tokens = readTokens(text, dialect_);
        // The last token marks the end of the text. Its depth is that of the argument, so the
        // search stops at the parenthesis that encloses the argument, not at one that is already
        // closed.
        std::size_t open = tokens.size() - 1;
        while (open > 0 && !(tokens[open].kind == SqlKind::Open && tokens[open].depth < tokens.back().depth))
            --open;
        // Outside IN there is no condition to rewrite. At least three tokens must precede the
        // parenthesis, because "a NOT IN (" is cut back to the token before NOT.
        if (open < 3 || !tokens[open - 1].is(u"in")) {
            text += u"NULL";
            return;
        }
        const SqlToken &last = tokens[tokens.size() - 2], next = SqlReader(rest_, dialect_).next();
        // Exactly one comma has to go with the list: "(:list, 5)" loses the one after it, "(5,
        // :list)" the one before it.
        if (next.isSign(u',')) {
            rest_.remove_prefix(next.end);
        } else if (last.isSign(u',')) {
            text.resize(last.start);
        } else {
            // "a NOT IN (" becomes "a IS NULL IS NULL = (1 = 0", and the text after the argument
            // closes the parenthesis. "a IS NULL" is never null itself, so the second IS NULL
            // gives false. False = false is true for each row; with 1 = 1, the result is false.
            const bool isNot = tokens[open - 2].is(u"not");
            text.resize(tokens[open - (isNot ? 3 : 2)].end);
            text += isNot ? u" IS NULL IS NULL = (1 = 0" : u" IS NULL IS NULL = (1 = 1";
        }
    }

    // Returns true if the argument is only a part of the operand: "sold = :day::date".
    bool isOperandContinued() const {
        constexpr std::u16string_view operators = u"+-*/%^|&:";
        const SqlToken next = SqlReader(rest_, dialect_).next();
        const std::u16string_view sign = rest_.substr(next.start, 2);
        // Where the dialect uses these signs for OR and AND, they begin another condition.
        // Otherwise, their first character counts as an operator that continues the operand.
        const bool isCondition = dialect_.hasOrSigns && (sign == u"||" || sign == u"&&");
        return next.is(u"at") ||
               (next.kind == SqlKind::Sign && !isCondition && operators.find(next.text[0]) != operators.npos);
    }

    // Omits "COLLATE NOCASE" after the argument.
    void skipCollation() {
        // The first call reads COLLATE, the second the name after it. Positions count from the
        // start of the rest, so removing up to the second end drops both.
        SqlReader reader(rest_, dialect_);
        if (reader.next().is(u"collate")) rest_.remove_prefix(reader.next().end);
    }

    bool writeLiteral(const CellValue& value, bool beforeFrom) {
        // "a = NULL" is never true.
        constexpr std::u16string_view equals = u" = ";
        std::u16string& text = statement_.text;
        // The space before the sign keeps "<= " and "!= " from matching. If the operand continues,
        // an operator or a cast would follow IS NULL instead of the value, so NULL is written as a
        // literal.
        if (isNull(value) && !statement_.procedure && !beforeFrom && text.ends_with(equals) &&
            !isOperandContinued()) {
            skipCollation();
            // Keeps the first of the three characters: "sold = " becomes "sold IS NULL".
            text.resize(text.size() - 2);
            text += u"IS NULL";
            return true;
        }
        auto literal = database_.literal(value, LargeNumbers::Plain);
        if (!literal) return false;
        // "X:code" is a binary literal.
        const char16_t before = text.empty() ? u' ' : text.back(), first = literal->front();
        // A space would separate the prefix X from its quoted string.
        const bool hasPrefix = isLetter(before) && first == u'\'';
        if (!hasPrefix && shrSqlNeedsSpace(before, first)) text += u' ';
        text += *literal;
        return true;
    }

    void bind(const RVArgument& argument, const CellValue& value) {
        std::u16string& text = statement_.text;
        std::u16string name = u":" + argument.name;
        text += style_ == Parameters::Marks ? u"?" : name;
        // One parameter is added for each bound reference, in the order of the text, so that the
        // question marks match by position. An argument that is used twice is added twice.
        statement_.parameters.push_back({std::move(name), value, databaseType(argument.type)});
    }

    const RVTableSource& source_;
    const RetrieveArguments& args_;
    const Database& database_;
    // Initialized from database_, and must therefore stay declared after it.
    const SqlDialect dialect_ = database_.features.dialect;
    Parameters style_;
    RetrieveStatement& statement_;
    std::u16string_view rest_;  // the text after the argument
};

}  // namespace

bool isProcedureCall(std::u16string_view text, SqlDialect dialect) {
    // If the text has only digits and spaces, the search finds nothing, and min() limits the
    // removal to the whole text.
    text.remove_prefix(std::min(text.find_first_not_of(u"0123456789 "), text.size()));
    return !shrSqlProcedureCall(text, dialect).empty();
}

Result<RetrieveStatement> rvRetrieveStatementBuild(const RVTableSource& source, std::u16string text,
                                                   const RetrieveArguments& args, const Database& database,
                                                   Parameters style) {
    if (isGraphicSelect(text)) {
        auto sql = shrQFSelectToSql(text, database);
        if (!sql) return sql.error();
        text = std::move(*sql);
    }
    // Builder reads the arguments by declared position without checking their number.
    if (text.empty() || args.arguments.size() < source.arguments.size())
        return Error{-1, stringOrNotice(text_id::SelectArgumentsNotValid)};
    const SqlDialect dialect = database.features.dialect;
    text = shrSqlOnOneLine(text, dialect);

    RetrieveStatement statement;
    // Must be set before build(), which reads it to decide about FROM and IS NULL.
    statement.procedure = isProcedureCall(text, dialect);
    if (!Builder(source, args, database, style, statement).build(text))
        return Error{-1, stringOrNotice(text_id::SelectArgumentsNotValid)};
    return statement;
}

Result<RetrieveStatement> statementToDescribe(const RVTableSource& source, const Database& database) {
    RetrieveArguments none;
    // Lists get one null too. An empty list would make Builder rewrite the condition around it.
    for (const RVArgument& argument : source.arguments)
        none.arguments.push_back({argument.type, argument.list, {std::monostate()}});
    return rvRetrieveStatementBuild(source, source.text, none, database, Parameters::Literals);
}

Status prepareStatement(DbCursor& cursor, const RetrieveStatement& statement) {
    std::u16string_view text = statement.text;
    if (!statement.procedure) return cursor.prepare(text);
    std::size_t digits = 0;
    while (digits < std::min<std::size_t>(text.size(), 5) && isDigit(text[digits])) ++digits;
    // In "2 execute sales", one digit is read, the result is 2, and the text passed on is "execute
    // sales". Without a number, the first result is requested.
    const int result = digits > 0 ? textToLong(text.substr(0, digits)) : 1;
    text.remove_prefix(std::min(text.find_first_not_of(u' ', digits), text.size()));
    return cursor.prepareProcedure(text, result);
}

}  // namespace rowvane
