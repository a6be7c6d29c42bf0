#include "crosstab/crosstab_from_report.h"

#include "core/definition/compile.h"
#include "core/definition/compile_finish.h"
#include "core/definition/describe_write.h"
#include "core/rows/table_block.h"
#include "crosstab/crosstab_definition.h"
#include "crosstab/crosstab_root.h"
#include "crosstab/crosstab_source.h"
#include "data/retrieve/result_columns.h"
#include "data/retrieve/table_statement.h"
#include "layout/control_setup.h"
#include "objects/crosstab_gob.h"
#include "syntaxgen/generated_text.h"

namespace rowvane {

namespace {

const RVCrosstabGob* describedCrosstab(const RVInstance& report) {
    if (!report.foreground) return nullptr;
    for (auto& object : report.foreground->objects())
        if (object->kind() == RVGobKind::Crosstab) return static_cast<const RVCrosstabGob*>(object.get());
    return nullptr;
}

// Returns the names of the columns in the report. The lists use them, even if the select has other names.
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
    text += context.output;
    writeCrosstab(text, listsOf(crosstab), sourceNames(*report.table));
    return text;
}

}  // namespace

std::unique_ptr<RVInstance> crosstabFromReport(const RVInstance& report, CrosstabColumns columns) {
    const RVCrosstabGob* described = describedCrosstab(report);
    if (!described || report.table->rowCount() == 0) return nullptr;
    std::u16string error;
    auto crosstab = compileFor(report, definitionFor(report, *described, columns), &error);
    if (!crosstab) return nullptr;
    setUpDataStore(*crosstab);
    RVCrosstabRV& root = *crosstabRoot(*crosstab);
    root.source = copyOfRows(report);
    root.madeFrom = &report;
    if (!calculateCrosstab(root)) return nullptr;
    root.madeFrom = nullptr;
    return crosstab;
}

}  // namespace rowvane
