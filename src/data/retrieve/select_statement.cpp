/*
 * Replaces the select of a control through the same property change that a modification by text
 * uses. If the control has an update table, the database first describes the new select, and its
 * columns must match those of the control. Only then are the select and, after it, the update
 * table replaced.
 */
#include "data/retrieve/select_statement.h"

#include "core/definition/modify.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/retrieve/result_columns.h"
#include "data/retrieve/retrieve_statement.h"
#include "data/retrieve/source_text.h"
#include "data/transaction.h"
#include "platform/text/lexer.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"
#include "rowvane/codes.h"

namespace rowvane {

namespace {

// Returns whether the database accepts the select. Sets `written` to the table to which updates will write.
bool databaseAccepts(RVInstance& instance, std::u16string_view select, std::u16string& written) {
    std::shared_ptr<Database> database = openTransaction(instance);
    if (!database) return false;
    RVTableSource source;
    // The select is tried on a temporary source with the same arguments, so the source of the
    // control keeps its text and references.
    source.arguments = instance.table->source.arguments;
    if (!setSourceText(source, select, database->features.dialect))
        return reportDatabaseError(instance, text_id::SelectArgumentsNotValid, {-1, {}}, select);
    const auto statement = statementToDescribe(source, *database);
    std::unique_ptr<DbCursor> cursor = database->openCursor();
    Status known = statement ? cursor->prepare(statement->text) : statement.error();
    if (known) known = cursor->describe();
    if (!known) return reportDatabaseError(instance, text_id::SelectError, known.error(), select);
    std::vector<int> columns = retrievedColumns(*instance.table);
    // Needs the columns from describe(). It is set even if the columns turn out to differ, so the
    // caller may use it only after success.
    written = selectedTable(statement->text, cursor->columns(), *database);
    leaveOutAddedColumns(*instance.table, columns, cursor->columns().size());
    if (cursor->columns().size() == columns.size() && matchColumns(*instance.table, columns, *cursor))
        return true;
    return reportDatabaseError(instance, text_id::SelectColumnsDiffer, {-1, {}}, select);
}

}  // namespace

int setSelectStatement(RVInstance& instance, std::u16string_view select) {
    if (instance.table->source.kind != RVTableSource::Kind::Retrieve) return RV_ERR_FAILED;
    const bool isWritten = !instance.table->source.updateTable.empty();
    std::u16string written;
    // A control without an update table needs no connection here.
    if (isWritten && !databaseAccepts(instance, select, written)) return RV_ERR_FAILED;
    std::u16string change = u"rowvane.table.select=";
    appendQuotedSyntax(change, select);
    // An empty result means success. The update table is replaced afterwards, so a failure leaves
    // it unchanged.
    if (!modifyProperties(instance, change).empty()) return RV_ERR_FAILED;
    if (isWritten) instance.table->source.updateTable = std::move(written);
    return 1;
}

}  // namespace rowvane
