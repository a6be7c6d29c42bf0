#include <algorithm>

#include "control/report_root.h"
#include "core/attribute_table.h"
#include "core/control_view.h"
#include "core/describe.h"
#include "core/describe_write.h"
#include "core/instance.h"
#include "core/report_attributes.h"
#include "core/syntax_read.h"
#include "core/table_block.h"
#include "data/item.h"
#include "data/query_mode.h"
#include "data/retrieve.h"
#include "data/stored_rows.h"
#include "expr/evaluate.h"
#include "objects/compute_gob.h"

// The report-level properties that no statement of a definition has: what a running control shows, and how.

namespace rowvane {

namespace {

constexpr Effect scaled = Effect::Relayout | Effect::RowHeights | Effect::ReportWidth;

const RVInstance& report(void* holder) {
    return *static_cast<const RVInstance*>(holder);
}

Answer describeColumnCount(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVTableBlock& table = *report(holder).table;
    int count = 0;
    for (int column = 1; column <= table.columnCount(); ++column) count += !table.column(column).destroyed;
    answerNumber(context, count);
    return Answer::Done;
}

template <std::int32_t RVTableBlock::*row>
Answer describeVisibleRow(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVTableBlock& table = *report(holder).table;
    if (report(holder).view) report(holder).view->bringUpToDate();
    answerNumber(context, std::min(table.*row + 1, table.rowCount()));
    return Answer::Done;
}

// The rows as people see them, with tabs between the columns.
Answer describeData(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    const RVTableBlock& table = *instance.table;
    if (table.rowCount() == 0) return Answer::Done;
    answerText(context, u"");
    std::u16string& out = context.output;
    for (int row = 0; row < table.rowCount(); ++row) {
        if (row > 0) out += u"\r\n";
        bool first = true;
        for (int column = 1; column <= table.columnCount(); ++column) {
            const RVColumnDef& definition = table.column(column);
            if (definition.destroyed || definition.type == RVColumnType::Blob) continue;
            if (!std::exchange(first, false)) out += u'\t';
            out += itemDisplayText(instance, row, column);
        }
    }
    return Answer::Done;
}

Answer describeStoredRows(RVDescribeContext& context, void*, const Attribute&) {
    answerText(context, u"");
    writeStoredRows(context);
    return Answer::Done;
}

Answer modifyQueryMode(RVSyntaxContext& context, void*, const Attribute&) {
    const std::optional<bool> wanted = readYesNo(context);
    RVInstance& instance = context.instance;
    if (!wanted) return Answer::Failed;
    return *wanted == instance.queryMode || rvQueryModeToggle(instance) ? Answer::Done : Answer::Failed;
}

Answer describeQuerySort(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVQueryCriteria* criteria = report(holder).table->criteria.get();
    const bool sorts = criteria && criteria->sorts;
    answerText(context, !sorts ? u"no" : criteria->sortByName ? u"name" : u"yes");
    return Answer::Done;
}

// "name" sorts by what the statement selects instead of by its place.
Answer modifyQuerySort(RVSyntaxContext& context, void*, const Attribute&) {
    RVInstance& instance = context.instance;
    const bool byName = context.tokens.matchWord(u"name");
    const std::optional<bool> wanted = byName ? true : readYesNo(context);
    if (!wanted) return Answer::Failed;
    const auto& criteria = instance.table->criteria;
    if (*wanted != (criteria && criteria->sorts) && !rvQuerySortToggle(instance)) return Answer::Failed;
    if (criteria) criteria->sortByName = byName;
    return Answer::Done;
}

Answer modifyQueryClear(RVSyntaxContext& context, void*, const Attribute&) {
    const std::optional<bool> wanted = readYesNo(context);
    if (wanted && *wanted) rvQueryClear(context.instance);
    return wanted ? Answer::Done : Answer::Failed;
}

bool& asNeeded(RVInstance& instance) {
    return instance.table->source.retrieveAsNeeded;
}

// Who wants all rows at once gets those that still wait.
Answer modifyAsNeeded(RVSyntaxContext& context, void*, const Attribute&) {
    const std::optional<bool> wanted = readYesNo(context);
    if (!wanted) return Answer::Failed;
    if (!*wanted && asNeeded(context.instance)) rvRetrieveContinue(context.instance, true);
    asNeeded(context.instance) = *wanted;
    return Answer::Done;
}

Answer describeNested(RVDescribeContext& context, void* holder, const Attribute&) {
    bool holdsReports = false;
    for (const RVBand* band : report(holder).bands())
        for (auto& object : band->objects()) holdsReports |= object->kind() == RVGobKind::Report;
    answerYesNo(context, holdsReports);
    return Answer::Done;
}

// The numbers of the columns and computed fields, from the left.
Answer describeGridColumns(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& root = static_cast<const RVReportRoot&>(*report(holder).root);
    std::u16string numbers;
    for (const RVGridColumnOrder::Column& column : root.gridColumns.columns()) {
        if (!numbers.empty()) numbers += u'\t';
        writeNumber(numbers, itemNumber(*column.key));
    }
    answerText(context, numbers.empty() ? u"?" : std::u16string_view(numbers));
    return Answer::Done;
}

template <auto text>
constexpr Attribute helpTopic(const char16_t* name) {
    return {.name = name, .field = at<&RVInstance::help, text>(), .form = Form::String, .absent = u""};
}

constexpr AttributeWays columnCount = {.describe = describeColumnCount},
                        retrieveAsNeeded = {.modify = modifyAsNeeded}, nested = {.describe = describeNested},
                        gridColumns = {.describe = describeGridColumns},
                        firstRow = {.describe = describeVisibleRow<&RVTableBlock::firstVisibleRow>},
                        lastRow = {.describe = describeVisibleRow<&RVTableBlock::lastVisibleRow>},
                        data = {.describe = describeData}, storedRows = {.describe = describeStoredRows},
                        queryMode = {.modify = modifyQueryMode},
                        querySort = {.describe = describeQuerySort, .modify = modifyQuerySort},
                        queryClear = {.modify = modifyQueryClear};

// Below 0 for one that makes a whole sheet fit into the window.
bool readPreviewZoom(RVSyntaxContext& context, void* holder, const Attribute&) {
    constexpr std::int32_t most = 32000;
    auto zoom = readInteger(context);
    if (!zoom || *zoom > most) return true;
    PrintSettings& print = static_cast<RVInstance*>(holder)->print;
    print.previewFits = *zoom < 0;
    if (*zoom >= 0) print.previewZoom = *zoom;
    return true;
}
constexpr AttributeWays previewZoom = {.read = readPreviewZoom};

const AttributeTable& runningAttributes() {
    static constexpr Attribute rows[] = {
        {.name = u"column.count", .inModify = false, .ways = &columnCount},
        {.name = u"data", .inModify = false, .ways = &data},
        {.name = u"syntax.data", .inModify = false, .ways = &storedRows},
        {.name = u"firstrowonpage", .inModify = false, .ways = &firstRow},
        {.name = u"lastrowonpage", .inModify = false, .ways = &lastRow},
        {.name = u"help.command",
         .field = at<&RVInstance::help, &HelpSettings::command>(),
         .form = Form::Integer},
        helpTopic<&HelpSettings::file>(u"help.file"),
        helpTopic<&HelpSettings::topic>(u"help.typeid"),
        helpTopic<&HelpSettings::importFile>(u"help.typeid.importfile"),
        helpTopic<&HelpSettings::retrieveArgument>(u"help.typeid.retrieve.argument"),
        helpTopic<&HelpSettings::retrieveCriteria>(u"help.typeid.retrieve.criteria"),
        helpTopic<&HelpSettings::saveAs>(u"help.typeid.saveas"),
        helpTopic<&HelpSettings::setCrosstab>(u"help.typeid.setcrosstab"),
        helpTopic<&HelpSettings::setFilter>(u"help.typeid.setfilter"),
        helpTopic<&HelpSettings::setSort>(u"help.typeid.setsort"),
        helpTopic<&HelpSettings::setSortExpression>(u"help.typeid.setsortexpr"),
        {.name = u"nested", .inModify = false, .ways = &nested},
        {.name = u"print.preview.rulers",
         .field = at<&RVInstance::print, &PrintSettings::previewRulers>(),
         .form = Form::YesNo,
         .effects = scaled},
        {.name = u"print.preview.zoom",
         .field = at<&RVInstance::print, &PrintSettings::previewZoom>(),
         .form = Form::Integer,
         .effects = scaled,
         .ways = &previewZoom},
        {.name = u"queryclear", .form = Form::YesNo, .ways = &queryClear},
        {.name = u"querymode",
         .field = at<&RVInstance::queryMode>(),
         .form = Form::YesNo,
         .ways = &queryMode},
        {.name = u"querysort", .form = Form::YesNo, .ways = &querySort},
        {.name = u"readonly",
         .field = at<&RVInstance::readOnly>(),
         .form = Form::YesNo,
         .effects = Effect::Repaint},
        {.name = u"retrieve.asneeded",
         .field = at<RVInstance, asNeeded>(),
         .form = Form::YesNo,
         .ways = &retrieveAsNeeded},
        {.name = u"sparse",
         .field = at<&RVInstance::sparseNames>(),
         .form = Form::String,
         .absent = u"",
         .effects = Effect::Repaint},
        {.name = u"syntax.modified", .field = at<&RVInstance::syntaxModified>(), .form = Form::YesNo},
        {.name = u"table.gridcolumns", .inModify = false, .listed = false, .ways = &gridColumns},
        {.name = u"zoom",
         .field = at<&RVInstance::zoom>(),
         .form = Form::Integer,
         .least = 1,
         .most = 32000,
         .keepsOnBadNumber = true,
         .effects = scaled},
    };
    static const AttributeTable table{std::span(rows)};
    return table;
}

// The names of all properties, those of the parts of the report behind their prefixes.
std::u16string allAttributes(RVInstance& instance) {
    std::u16string names = reportAttributes().listedNames() + u'\t' + runningAttributes().listedNames();
    for (std::u16string prefix : {u"detail", u"footer", u"header", u"summary", u"table", u"htmltable",
                                  u"htmlgen", u"export.xml", u"import.xml", u"export.xhtml", u"export.pdf",
                                  u"cssgen", u"jsgen", u"xhtmlgen", u"xmlgen", u"xsltgen"}) {
        RVDescribeContext part(instance);
        reportPart(instance, prefix)->describe(part, u"attributes");
        names.append(u"\t").append(prefix).append(u".");
        for (char16_t unit : part.output) {
            names += unit;
            if (unit == u'\t') names.append(prefix).append(u".");
        }
    }
    return names;
}

}  // namespace

Answer describeRunning(RVDescribeContext& context, std::u16string_view property) {
    if (property == u"attributes") {
        answerText(context, allAttributes(context.instance));
        return Answer::Done;
    }
    return describeAttribute(context, runningAttributes(), &context.instance, property);
}

Answer modifyRunning(RVSyntaxContext& context, std::u16string_view property) {
    return modifyAttribute(context, runningAttributes(), &context.instance, property);
}

}  // namespace rowvane
