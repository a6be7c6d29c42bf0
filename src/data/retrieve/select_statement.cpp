#include "data/retrieve/select_statement.h"

#include "core/definition/modify.h"
#include "core/instance.h"
#include "core/rows/table_block.h"
#include "data/retrieve/result_columns.h"
#include "data/transaction.h"
#include "platform/database/sql_text.h"
#include "platform/text/lexer.h"
#include "platform/text/string_table.h"
#include "platform/text/text.h"

namespace rowvane {

namespace {

bool databaseAccepts(RVInstance& instance, std::u16string_view select) {
    std::shared_ptr<Database> database = openTransaction(instance);
    if (!database) return false;
    std::unique_ptr<DbCursor> cursor = database->openCursor();
    Status known = cursor->prepare(select);
    if (known) known = cursor->describe();
    if (!known) return reportDatabaseError(instance, text_id::SelectError, known.error(), select);
    std::vector<int> columns = retrievedColumns(*instance.table);
    leaveOutAddedColumns(*instance.table, columns, cursor->columns().size());
    if (cursor->columns().size() == columns.size() && matchColumns(*instance.table, columns, *cursor))
        return true;
    return reportDatabaseError(instance, text_id::SelectColumnsDiffer, {-1, {}}, select);
}

}  // namespace

int setSelectStatement(RVInstance& instance, std::u16string_view select) {
    constexpr int refused = -1;
    if (instance.table->source.kind != RVTableSource::Kind::Retrieve) return refused;
    const bool isWritten = !instance.table->source.updateTable.empty();
    if (isWritten && !databaseAccepts(instance, select)) return refused;
    std::u16string change = u"rowvane.table.select=";
    appendQuotedSyntax(change, select);
    if (!modifyProperties(instance, change).empty()) return refused;
    if (!isWritten) return 1;
    const std::vector<SqlTable> tables = shrSqlParse(select);
    std::u16string& written = instance.table->source.updateTable;
    if (tables.size() != 1)
        written.clear();
    else if (!equalCaseBlind(tables[0].name, written))
        written = tables[0].name;
    return 1;
}

}  // namespace rowvane
