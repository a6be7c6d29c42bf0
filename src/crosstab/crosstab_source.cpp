#include "crosstab/crosstab_source.h"

#include "core/definition/compile_finish.h"
#include "core/rows/table_block.h"
#include "crosstab/crosstab_root.h"
#include "data/retrieve/result_columns.h"
#include "objects/crosstab_gob.h"
#include "platform/database/sql_text.h"
#include "syntaxgen/syntax_generator.h"

namespace rowvane {

namespace {

std::unique_ptr<RVInstance> emptyReport() {
    auto report = std::make_unique<RVInstance>();
    report->table = makeOwned<RVTableBlock>();
    report->root = makeRoot(*report);
    return report;
}

std::unique_ptr<RVInstance> describedSource(const RVInstance& crosstab) {
    const std::shared_ptr<Database> database = crosstab.table->transaction.bound;
    const RVTableSource& source = crosstab.table->source;
    const auto results = database ? describeSelect(source, *database) : Error();
    auto report = emptyReport();
    if (!results) return nullptr;
    const bool isJoin = shrSqlIsJoin(source.text, database->features.dialect);
    if (!takeColumns(*report->table, *results, *database, isJoin)) return nullptr;
    if (const RVCrosstabGob* described = findCrosstab(crosstab)) described->nameColumns(*report->table);
    return report;
}

}  // namespace

RVInstance* sourceColumns(RVCrosstabRV& root) {
    if (root.source) return root.source.get();
    const std::u16string& select = root.instance.table->source.text;
    if (!root.described || root.describedSelect != select) {
        root.described = describedSource(root.instance);
        root.describedSelect = select;
    }
    return root.described.get();
}

std::unique_ptr<RVInstance> copyOfRows(const RVInstance& report) {
    std::unique_ptr<RVInstance> copy = emptyReport();
    const std::vector<int> columns = retrievedColumns(*report.table);
    for (int column : columns) {
        const RVColumnDef& from = report.table->column(column);
        RVColumnDef same;
        same.name = from.name;
        same.type = from.type;
        same.length = from.length;
        copy->table->addColumn(std::move(same));
    }
    RowSet& rows = copy->table->data();
    for (const RVRowRecord* row : report.table->rows().primary) {
        rows.primary.push_back(rows.newRow());
        int number = 1;
        for (int column : columns)
            rows.storeValue(*rows.primary.back(), number++, report.table->rows().value(*row, column));
    }
    return copy;
}

}  // namespace rowvane
