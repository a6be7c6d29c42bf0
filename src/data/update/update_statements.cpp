#include "data/update/update_statements.h"

#include "core/error_dialog.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/transaction.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool isInStatements(const RVUpdateContext& context, int column) {
    return !context.names[static_cast<std::size_t>(column) - 1].empty();
}

bool isWritten(const RVUpdateContext& context, int column) {
    const RVColumnDef& definition = context.table.column(column);
    return definition.update && definition.type != RVColumnType::Timestamp && isInStatements(context, column);
}

const std::u16string& nameOf(const RVUpdateContext& context, int column) {
    return context.names[static_cast<std::size_t>(column) - 1];
}

bool writeTerm(RVUpdateContext& context, int column, CellVersion version) {
    if (!rvUpdateWriteComparison(context, column, version)) return false;
    context.text += u' ';
    return true;
}

bool writeKeyTerms(RVUpdateContext& context, CellVersion version) {
    bool first = true;
    for (int column : context.keys) {
        if (!std::exchange(first, false)) context.text += u"AND ";
        if (!writeTerm(context, column, version)) return false;
    }
    return true;
}

// A timestamp is written as it came, in quotes where the database wants them; anything but a number always
// gets them.
std::u16string timestampLiteral(const Database& database, std::u16string_view value) {
    std::u16string_view digits = value;
    if (startsWithCaseBlind(digits, u"0x")) digits.remove_prefix(2);
    bool isNumber = !digits.empty() &&
                    digits.find_first_not_of(digits.size() < value.size() ? u"0123456789abcdefABCDEF"
                                                                          : u"0123456789") == digits.npos;
    if (isNumber && !database.manners.quotesTimestampValue) return std::u16string(value);
    return database.literal(value).value_or(u"NULL");
}

void writeTimestampTerm(RVUpdateContext& context) {
    const DbManners& manners = context.database->manners;
    bool isNull = context.rows.isNull(*context.row, context.timestampColumn);
    std::u16string value =
        isNull
            ? u"NULL"
            : timestampLiteral(*context.database, context.rows.text(*context.row, context.timestampColumn));
    std::u16string& text = context.text;
    if (!manners.plainTimestampComparison) {
        text += u" AND tsequal(" + context.timestampName + u", " + value + u") ";
        return;
    }
    std::u16string name = context.timestampName;
    if (manners.nameQuote && name.front() != manners.nameQuote)
        name = manners.nameQuote + name + manners.nameQuote;
    text += u" AND " + name + (isNull ? u" IS NULL " : u" = " + value + u" ");
}

bool belongsToWhere(const RVUpdateContext& context, int column) {
    const RVColumnDef& definition = context.table.column(column);
    if (!isInStatements(context, column)) return false;
    if (definition.key) return true;
    if (!definition.updateWhereClause ||
        context.database->comparison(databaseType(definition.type), definition.length, false).empty())
        return false;
    return context.table.source.updateWhere == 1 ? definition.update
                                                 : context.rows.hasOriginal(*context.row, column);
}

// --- Values that the database gives the row

void takeAnswer(RVUpdateContext& context, int column, const CellValue& value) {
    context.storeAnswer(column, value);
    context.rows.countChange(*context.row);
}

bool rvUpdateFetchIdentity(RVUpdateContext& context) {
    // In place of what the row may hold: a copied row has the value of another one.
    int column = context.identityColumn;
    if (column == 0) return true;
    auto value = context.database->identity(context.updateTable, nameOf(context, column),
                                            databaseType(context.table.column(column).type));
    if (!value) {
        context.error = value.error();
        return false;
    }
    if (!isNull(*value)) takeAnswer(context, column, *value);
    return true;
}

bool rvUpdateReselectTimestamp(RVUpdateContext& context) {
    // The statement of the row is still wanted, should the run fail.
    std::u16string sent = std::exchange(context.text, {});
    auto style = std::exchange(context.style, DbManners::Parameters::Literals);
    context.text = u"select " + context.timestampName + u" from " + context.updateTable + u" where ";
    bool written = writeKeyTerms(context, CellVersion::Current);
    std::u16string select = std::exchange(context.text, std::move(sent));
    context.style = style;
    if (!written) return false;

    auto fail = [&](const Error& error) {
        context.error = error;
        return false;
    };
    std::unique_ptr<DbCursor> cursor = context.database->openCursor();
    if (Status status = cursor->prepare(select); !status) return fail(status.error());
    if (Status status = cursor->describe(); !status) return fail(status.error());
    if (cursor->columns().size() != 1) return fail({-3, stringOrNotice(text_id::SelectColumnsDiffer)});
    cursor->columns().front().fetchAs = DbType::Timestamp;
    if (auto executed = cursor->execute(); !executed) return fail(executed.error());
    auto fetched = cursor->fetch();
    if (!fetched) return fail(fetched.error());
    if (*fetched == DbCursor::Fetched::End)
        return fail({-3, stringOrNotice(text_id::RowChangedBeforeUpdate)});
    takeAnswer(context, context.timestampColumn, cursor->row().front());
    return true;
}

// --- Statements

bool buildDelete(RVUpdateContext& context) {
    context.startStatement(u"DELETE FROM ");
    context.text += context.updateTable;
    return rvUpdateWriteWhere(context);
}

bool buildInsert(RVUpdateContext& context) {
    // Where values stand in the statement, a column without one takes the default of the database.
    bool listsNulls = context.style != DbManners::Parameters::Literals && !context.bindsUnseen;
    auto takesPart = [&](int column) {
        return isWritten(context, column) && !context.table.column(column).identity &&
               (listsNulls || !context.rows.isNull(*context.row, column));
    };
    context.startStatement(u"INSERT INTO ");
    std::u16string& text = context.text;
    text += context.updateTable;
    text += u" ( ";
    const int count = context.table.columnCount();
    bool any = false;
    for (int column = 1; column <= count; ++column) {
        if (!takesPart(column)) continue;
        if (std::exchange(any, true)) text += u", ";
        text += nameOf(context, column);
    }
    if (!any) {
        text.clear();
        return true;
    }
    text += u" ) VALUES ( ";
    for (int column = 1; column <= count; ++column) {
        if (!takesPart(column)) continue;
        if (!std::exchange(any, false)) text += u", ";
        if (!rvUpdateWriteValue(context, column)) return false;
    }
    text += u" )";
    return true;
}

bool buildUpdate(RVUpdateContext& context) {
    context.startStatement(u"UPDATE ");
    std::u16string& text = context.text;
    text += context.updateTable;
    text += u" SET ";
    bool any = false;
    for (int column = 1; column <= context.table.columnCount(); ++column) {
        if (!isWritten(context, column) || !context.isItemChanged(column)) continue;
        if (std::exchange(any, true)) text += u", ";
        text += nameOf(context, column);
        text += u" = ";
        if (!rvUpdateWriteValue(context, column)) return false;
    }
    if (any) return rvUpdateWriteWhere(context);
    text.clear();
    return true;
}

// A statement that touched no row, or too many, has failed although the database didn't mind.
bool checkTouched(RVUpdateContext& context, std::int64_t touched) {
    if (touched > 0) return true;
    context.error = {-3,
                     stringOrNotice(touched == 0 ? text_id::RowChangedBeforeUpdate : text_id::KeyNotUnique)};
    return false;
}

enum class Outcome : std::uint8_t { Failed, Nothing, ByProcedure, ByStatement };

Outcome writeRow(RVUpdateContext& context, StatementKind kind) {
    const RVTableSource& source = context.table.source;
    const RVUpdateMethod& method = kind == StatementKind::Delete   ? source.deleteMethod
                                   : kind == StatementKind::Insert ? source.insertMethod
                                                                   : source.updateMethod;
    if (!method.given && context.onlyProcedures) {
        int message = kind == StatementKind::Delete   ? text_id::NoDeleteCriterion
                      : kind == StatementKind::Insert ? text_id::NoInsertCriterion
                                                      : text_id::NoUpdateCriterion;
        context.text.clear();
        context.error = {-5, stringOrNotice(message)};
        reportDatabaseError(context.instance, message, context.error, {}, rvShowErrorDialog);
        return Outcome::Failed;
    }

    std::int64_t touched = 0;
    bool byProcedure = method.given && method.procedure;
    Sent sent;
    if (byProcedure) {
        sent = rvProcCallMethod(context, method, kind, touched);
    } else {
        if (!buildStatement(context, kind)) return Outcome::Failed;
        if (context.text.empty()) return Outcome::Nothing;
        sent = rvUpdateExecute(context, kind, touched);
    }
    if (sent == Sent::Failed) return Outcome::Failed;
    if (sent == Sent::Skipped) return Outcome::Nothing;
    bool isChecked = byProcedure || kind != StatementKind::Insert;
    if (isChecked && !checkTouched(context, touched)) return Outcome::Failed;
    return byProcedure ? Outcome::ByProcedure : Outcome::ByStatement;
}

}  // namespace

bool buildStatement(RVUpdateContext& context, StatementKind kind) {
    if (context.isStatementReusable(kind)) return true;
    const bool built = kind == StatementKind::Delete   ? buildDelete(context)
                       : kind == StatementKind::Insert ? buildInsert(context)
                                                       : buildUpdate(context);
    return context.isGenerated = built;
}

bool rvUpdateWriteWhere(RVUpdateContext& context) {
    context.text += u" WHERE ";
    if (context.table.source.updateWhere == 0 || context.timestampColumn) {
        context.hasCondition = !context.keys.empty();
        if (!writeKeyTerms(context, CellVersion::Original)) return false;
        if (context.timestampColumn) writeTimestampTerm(context);
        return true;
    }
    context.hasCondition = false;
    for (int column = 1; column <= context.table.columnCount(); ++column) {
        if (!belongsToWhere(context, column)) continue;
        if (std::exchange(context.hasCondition, true)) context.text += u"AND ";
        if (!writeTerm(context, column, CellVersion::Original)) return false;
    }
    return true;
}

bool rvUpdateDeleteRow(RVUpdateContext& context) {
    return writeRow(context, StatementKind::Delete) != Outcome::Failed;
}

bool rvUpdateInsertRow(RVUpdateContext& context) {
    Outcome written = writeRow(context, StatementKind::Insert);
    if (written != Outcome::ByStatement) return written != Outcome::Failed;
    return rvUpdateFetchIdentity(context) && (!context.timestampColumn || rvUpdateReselectTimestamp(context));
}

bool rvUpdateChangedRow(RVUpdateContext& context) {
    Outcome written = writeRow(context, StatementKind::Update);
    if (written != Outcome::ByStatement || !context.timestampColumn) return written != Outcome::Failed;
    auto stamp = context.database->newTimestamp();
    if (!stamp) {
        context.error = stamp.error();
        return false;
    }
    if (isNull(*stamp)) return rvUpdateReselectTimestamp(context);
    takeAnswer(context, context.timestampColumn, *stamp);
    return true;
}

}  // namespace rowvane
