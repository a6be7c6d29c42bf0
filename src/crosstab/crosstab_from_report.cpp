#include "crosstab/crosstab_from_report.h"

#include "core/compile.h"
#include "core/compile_finish.h"
#include "core/describe_write.h"
#include "core/table_block.h"
#include "crosstab/crosstab_definition.h"
#include "crosstab/crosstab_root.h"
#include "data/result_columns.h"
#include "data/table_statement.h"
#include "layout/control_setup.h"
#include "objects/crosstab_gob.h"

namespace rowvane {

namespace {

const RVCrosstabGob* describedCrosstab(const RVInstance& report) {
    if (!report.foreground) return nullptr;
    for (auto& object : report.foreground->objects())
        if (object->kind() == RVGobKind::Crosstab) return static_cast<const RVCrosstabGob*>(object.get());
    return nullptr;
}

// The lists name the report's columns, whatever the select calls them.
std::u16string sourceNames(const RVTableBlock& table) {
    std::u16string names;
    for (int column : retrievedColumns(table))
        names.append(names.empty() ? u"" : u", ").append(table.column(column).name);
    return names;
}

std::u16string definitionFor(const RVInstance& report, const RVCrosstabGob& crosstab,
                             CrosstabColumns columns) {
    RVInstance written;  // holds the data source while it is written
    written.table = makeOwned<RVTableBlock>();
    RVTableSource& source = written.table->source;
    source.kind = report.table->source.kind;
    source.text = report.table->source.text;
    source.references = report.table->source.references;
    source.arguments = report.table->source.arguments;
    RVDescribeContext context(written);
    RVTable().writeSyntax(context);

    std::u16string text = u"release 10.5; rowvane(processing=4 units=";
    text += numberText(static_cast<int>(report.units));
    text += columns == CrosstabColumns::FollowRows ? u" crosstab.dynamic=yes)" : u")";
    text += context.output + u" crosstab(band=foreground crosstabonly=yes ";
    const CrossTableLists lists = listsOf(crosstab);
    writeQuoted(text, u"columns", lists.columns);
    writeQuoted(text, u"rows", lists.rows);
    writeQuoted(text, u"values", lists.values);
    writeQuoted(text, u"sourcenames", sourceNames(*report.table));
    return text + u")";
}

std::unique_ptr<RVInstance> copyOfRows(const RVInstance& report) {
    auto copy = std::make_unique<RVInstance>();
    copy->table = makeOwned<RVTableBlock>();
    copy->root = makeRoot(*copy);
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

}  // namespace

std::unique_ptr<RVInstance> crosstabFromReport(const RVInstance& report, CrosstabColumns columns) {
    const RVCrosstabGob* described = describedCrosstab(report);
    if (!described || report.table->rowCount() == 0) return nullptr;
    std::u16string error;
    auto crosstab = rvCompile(definitionFor(report, *described, columns), &error, report.host);
    if (!crosstab) return nullptr;
    setUpDataStore(*crosstab);
    RVCrosstabRV& root = *crosstabRoot(*crosstab);
    root.source = copyOfRows(report);
    return calculateCrosstab(root) ? std::move(crosstab) : nullptr;
}

}  // namespace rowvane
