#include <algorithm>

#include "control/control.h"
#include "control/scroll_position.h"
#include "core/attribute_table.h"
#include "core/describe.h"
#include "core/describe_write.h"
#include "core/expression.h"
#include "core/instance.h"
#include "core/report_attributes.h"
#include "core/report_lists.h"
#include "core/rich_text.h"
#include "core/syntax_read.h"
#include "core/table_block.h"
#include "core/units.h"
#include "crosstab/crosstab_properties.h"
#include "data/item.h"
#include "data/query_mode.h"
#include "data/retrieve.h"
#include "data/stored_rows.h"
#include "expr/evaluate.h"
#include "layout/control_styles.h"
#include "layout/report_root.h"
#include "objects/compute_gob.h"
#include "objects/tree_settings.h"
#include "xml/metadata.h"
#include "xml/web_settings.h"

// The report-level properties that no statement of a definition has: what a running control shows, and how.

namespace rowvane {

namespace {

constexpr Effect scaled = Effect::Relayout | Effect::RowHeights | Effect::ReportWidth;

const RVInstance& report(const void* holder) {
    return *static_cast<const RVInstance*>(holder);
}

bool isCrosstab(const void* holder) {
    return report(holder).style == RVPresentationStyle::Crosstab;
}
// Criteria have no place where several rows stand in a band, or beside the rows of nested reports.
bool hasNoCriteria(const void* holder) {
    const RVInstance& instance = report(holder);
    return instance.rowsPerDetail > 1 || instance.holdsReports() || !rvCanChangeQryMode(instance);
}

// --- What the report consists of

template <auto list>
Answer describeList(RVDescribeContext& context, void* holder, const Attribute&) {
    answerText(context, list(*static_cast<RVInstance*>(holder)));
    return Answer::Done;
}

std::u16string allObjects(RVInstance& instance) {
    return objectNames(instance, Listed::ObjectsAndColumns);
}
std::u16string visualObjects(RVInstance& instance) {
    return objectNames(instance, Listed::Objects);
}
std::u16string ownName(RVInstance&) {
    return u"rowvane";
}
std::u16string aboutObjects(RVInstance&) {
    return u"Objects stand in the bands of a report.\r\nAsk for their names with rowvane.objects.";
}

Answer describeSyntax(RVDescribeContext& context, void* holder, const Attribute&) {
    answerText(context, u"");
    report(holder).root->writeSyntax(context);
    return Answer::Done;
}

// The rows as XML, and what can be said of such documents.
Result<std::u16string> xmlDocument(RVInstance& instance, XmlExport& wanted) {
    return rowsAsXml(instance, wanted, metaDataFileName(wanted, wanted.rootName));
}
Result<std::u16string> xmlType(RVInstance& instance, XmlExport& wanted) {
    wanted.encoding = u"UTF-16LE";
    return typeDocument(instance, wanted);
}
Result<std::u16string> xmlSchema(RVInstance& instance, XmlExport& wanted) {
    wanted.metaData = MetaData::Schema;
    return schemaDocument(instance, wanted);
}
template <auto document>
Answer describeXml(RVDescribeContext& context, void* holder, const Attribute&) {
    RVInstance& instance = *static_cast<RVInstance*>(holder);
    Result<XmlExport> wanted = xmlExportOf(instance);
    if (!wanted) return Answer::Failed;
    const Result<std::u16string> text = withDataShown(instance, [&] { return document(instance, *wanted); });
    if (!text) return Answer::Failed;
    answerText(context, *text);
    return Answer::Done;
}
template <auto document>
constexpr AttributeWays xmlData = {.describe = describeXml<document>};

Answer describeColumnCount(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVTableBlock& table = *report(holder).table;
    int count = 0;
    for (int column = 1; column <= table.columnCount(); ++column) count += !table.column(column).destroyed;
    answerNumber(context, count);
    return Answer::Done;
}

template <std::int32_t RVTableBlock::*row>
Answer describeVisibleRow(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    const RVTableBlock& table = *instance.table;
    if (instance.view) {
        instance.view->bringUpToDate();
    } else {
        ReportView view(instance);
        view.size = {instance.dataStoreWidth, instance.dataStoreHeight};
        view.layOut();
    }
    answerNumber(context, std::min(table.*row + 1, table.rowCount()));
    return Answer::Done;
}

Answer describeHtmlTable(RVDescribeContext& context, void* holder, const Attribute&) {
    answerText(context, rvHtmlTable(*static_cast<RVInstance*>(holder)));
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
    if (!readYesNo(context).value_or(false)) return Answer::Failed;
    rvQueryClear(context.instance);
    return Answer::Done;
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
    answerYesNo(context, report(holder).holdsReports());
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

// --- Scrolling: in the units of the report. Without a window there is nothing to scroll.

int leftPosition(RVRowvaneCtrl& control) {
    return horizontalScrollPosition(control, Pane::Left);
}
int rightPosition(RVRowvaneCtrl& control) {
    return horizontalScrollPosition(control, Pane::Right);
}
int leftMaximum(RVRowvaneCtrl& control) {
    return horizontalScrollMaximum(control, Pane::Left);
}
int rightMaximum(RVRowvaneCtrl& control) {
    return horizontalScrollMaximum(control, Pane::Right);
}
int splitPosition(RVRowvaneCtrl& control) {
    return control.view().splitX;
}
void scrollLeft(RVRowvaneCtrl& control, int position) {
    scrollHorizontally(control, Pane::Left, position);
}
void scrollRight(RVRowvaneCtrl& control, int position) {
    scrollHorizontally(control, Pane::Right, position);
}

template <Axis axis, auto get>
Answer describePlace(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    RVRowvaneCtrl* control = rvInstanceGetCtrl(instance);
    answerNumber(context, control ? rvPixelsToUnits(instance, axis, get(*control)) : 0);
    return Answer::Done;
}

enum class In : std::uint8_t { AnyWindow, SplitWindows };
template <Axis axis, auto set, In windows = In::AnyWindow>
Answer modifyPlace(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    const std::optional<std::int32_t> place = readInteger(context);
    RVRowvaneCtrl* control = rvInstanceGetCtrl(instance);
    const bool applies = windows == In::AnyWindow || instance.windowStyle & controlCanSplit;
    if (place && control && applies) set(*control, rvUnitsToPixels(instance, axis, *place));
    return Answer::Done;
}

template <Axis axis, auto get>
constexpr AttributeWays placeWays = {.describe = describePlace<axis, get>};
template <Axis axis, auto get, auto set, In windows = In::AnyWindow>
constexpr AttributeWays changedPlaceWays = {.describe = describePlace<axis, get>,
                                            .modify = modifyPlace<axis, set, windows>};

// --- Selected cells: none without a window.

Answer describeSelection(RVDescribeContext& context, void* holder, const Attribute&) {
    RVRowvaneCtrl* control = rvInstanceGetCtrl(*static_cast<RVInstance*>(holder));
    answerText(context, control ? control->view().selectedCells.text() : std::u16string());
    return Answer::Done;
}

Answer describeSelectedData(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    RVRowvaneCtrl* control = rvInstanceGetCtrl(instance);
    answerText(context, control ? control->view().selectedCells.data(instance) : std::u16string());
    return Answer::Done;
}

Answer modifySelection(RVSyntaxContext& context, void*, const Attribute&) {
    const std::optional<std::u16string> cells = readString(context);
    if (!cells) return Answer::Failed;
    RVRowvaneCtrl* control = rvInstanceGetCtrl(context.instance);
    return (control ? control->SelectCells(*cells) : cells->empty()) ? Answer::Done : Answer::Failed;
}

// --- The memory that the rows take

RowMemory::Usage rowMemory(const RVInstance& instance) {
    return instance.table->data().memory().usage();
}

Answer describeStorage(RVDescribeContext& context, void* holder, const Attribute&) {
    answerNumber(context, static_cast<std::int64_t>(rowMemory(report(holder)).total));
    return Answer::Done;
}

Answer describeFullStorage(RVDescribeContext& context, void* holder, const Attribute&) {
    const RowMemory::Usage usage = rowMemory(report(holder));
    std::u16string text;
    for (auto [name, size] : {std::pair{u"Total:", usage.total},
                              {u",Count:", usage.chunks},
                              {u",Alloc:", usage.total - usage.free},
                              {u",Free:", usage.free}}) {
        text += name;
        writeNumber(text, static_cast<std::int64_t>(size));
    }
    answerText(context, text);
    return Answer::Done;
}

std::int32_t& storagePageSize(RVInstance& instance) {
    return instance.table->data().memory().leastChunk;
}
constexpr Choice pageSizes[] = {{u"default", 8192}, {u"medium", 32767}, {u"large", 65535}};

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
                        queryClear = {.modify = modifyQueryClear},
                        selection = {.describe = describeSelection, .modify = modifySelection},
                        selectedData = {.describe = describeSelectedData},
                        htmlTable = {.describe = describeHtmlTable}, storage = {.describe = describeStorage},
                        fullStorage = {.describe = describeFullStorage},
                        syntax = {.describe = describeSyntax};
template <auto list>
constexpr AttributeWays listWays = {.describe = describeList<list>};

// Below 0 for one that makes a whole sheet fit into the window.
bool readPreviewZoom(RVSyntaxContext& context, void* holder, const Attribute&) {
    constexpr std::int32_t most = 32000;
    auto zoom = readInteger(context);
    if (!zoom || *zoom > most) return true;
    PrintSettings& print = static_cast<RVInstance*>(holder)->print;
    print.previewFits = *zoom < 0;
    if (*zoom >= 0) print.previewZoom = *zoom == 0 ? 100 : *zoom;
    return true;
}
constexpr AttributeWays previewZoom = {.read = readPreviewZoom};

// The names of all properties, those of the parts of the report behind their prefixes.
std::u16string allAttributes(RVInstance& instance) {
    std::u16string names = reportProperties().listedNames();
    auto add = [&](std::u16string_view prefix, RVObject& object) {
        RVDescribeContext part(instance);
        object.describe(part, u"attributes");
        names.append(u"\t").append(prefix).append(u".");
        for (char16_t unit : part.output) {
            names += unit;
            if (unit == u'\t') names.append(prefix).append(u".");
        }
    };
    for (const char16_t* prefix : {u"detail", u"footer", u"header", u"summary", u"table", u"htmltable",
                                   u"htmlgen", u"export.xml", u"import.xml", u"export.xhtml", u"export.pdf",
                                   u"cssgen", u"jsgen", u"xhtmlgen", u"xmlgen", u"xsltgen"})
        add(prefix, *reportPart(instance, prefix));
    RVTree tree;  // its names are told of every report
    add(u"tree", tree);
    return names;
}

constexpr Attribute yesNo(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .form = Form::YesNo, .effects = Effect::Repaint};
}
constexpr Attribute told(const char16_t* name, const AttributeWays* ways = nullptr) {
    return {.name = name, .inModify = false, .ways = ways};
}
// Of the objects and columns of a report.
constexpr Attribute toldOfContents(const char16_t* name, const AttributeWays* ways) {
    return {.name = name, .inModify = false, .whose = Whose::Definition, .ways = ways};
}
constexpr Attribute place(const char16_t* name, const AttributeWays* ways) {
    return {.name = name, .form = Form::Integer, .ways = ways};
}
constexpr Attribute dataStoreLength(const char16_t* name, FieldAccess field) {
    return {.name = name,
            .field = field,
            .form = Form::Integer,
            .least = 0,
            .keepsOnBadNumber = true,
            .inDescribe = false,
            .listed = false};
}

constexpr Attribute rows[] = {
    told(u"attributes", &listWays<allAttributes>),
    toldOfContents(u"bands", &listWays<bandNames>),
    toldOfContents(u"column.count", &columnCount),
    told(u"data", &data),
    told(u"data.html"),
    told(u"data.htmltable", &htmlTable),
    told(u"data.xhtml"),
    told(u"data.xml", &xmlData<xmlDocument>),
    told(u"data.xmldtd", &xmlData<xmlType>),
    told(u"data.xmlschema", &xmlData<xmlSchema>),
    told(u"data.xmlweb"),
    told(u"data.xslfo"),
    dataStoreLength(u"datastoreheight", at<&RVInstance::dataStoreHeight>()),
    dataStoreLength(u"datastorewidth", at<&RVInstance::dataStoreWidth>()),
    told(u"firstrowonpage", &firstRow),
    told(u"header"),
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
    told(u"horizontalscrollmaximum", &placeWays<Axis::Horizontal, leftMaximum>),
    told(u"horizontalscrollmaximum2", &placeWays<Axis::Horizontal, rightMaximum>),
    place(u"horizontalscrollposition", &changedPlaceWays<Axis::Horizontal, leftPosition, scrollLeft>),
    place(u"horizontalscrollposition2",
          &changedPlaceWays<Axis::Horizontal, rightPosition, scrollRight, In::SplitWindows>),
    place(u"horizontalscrollsplit",
          &changedPlaceWays<Axis::Horizontal, splitPosition, splitWindow, In::SplitWindows>),
    told(u"lastrowonpage", &lastRow),
    told(u"name", &listWays<ownName>),
    toldOfContents(u"nested", &nested),
    toldOfContents(u"objects", &listWays<allObjects>),
    {.name = u"objects.group", .inModify = false, .listed = false, .ways = &listWays<aboutObjects>},
    {.name = u"print.preview.rulers",
     .field = at<&RVInstance::print, &PrintSettings::previewRulers>(),
     .form = Form::YesNo,
     .effects = scaled},
    {.name = u"print.preview.zoom",
     .field = at<&RVInstance::print, &PrintSettings::previewZoom>(),
     .form = Form::Integer,
     .effects = scaled,
     .ways = &previewZoom},
    {.name = u"queryclear",
     .form = Form::YesNo,
     .fixedIf = hasNoCriteria,
     .listed = false,
     .ways = &queryClear},
    {.name = u"querymode",
     .field = at<&RVInstance::queryMode>(),
     .form = Form::YesNo,
     .fixedIf = hasNoCriteria,
     .ways = &queryMode},
    {.name = u"querysort", .form = Form::YesNo, .fixedIf = hasNoCriteria, .ways = &querySort},
    {.name = u"readonly",
     .field = at<&RVInstance::readOnly>(),
     .form = Form::YesNo,
     .effects = Effect::Repaint,
     .fixedIf = isCrosstab},
    yesNo(u"replacetabwithspace", at<&RVInstance::tabsAsBlanks>()),
    {.name = u"retrieve.asneeded",
     .field = at<RVInstance, asNeeded>(),
     .form = Form::YesNo,
     .whose = Whose::Both,
     .ways = &retrieveAsNeeded},
    yesNo(u"scrollbypage", at<&RVInstance::scrollsByPage>()),
    {.name = u"selected", .ways = &selection},
    told(u"selected.data", &selectedData),
    yesNo(u"showbackcoloronxp", at<&RVInstance::backColorWithThemes>()),
    {.name = u"showdefinition",
     .field = at<&RVInstance::showsDefinition>(),
     .form = Form::YesNo,
     .effects = scaled},
    {.name = u"sparse",
     .field = at<&RVInstance::sparseNames>(),
     .form = Form::String,
     .absent = u"",
     .effects = Effect::Repaint},
    told(u"storage", &storage),
    told(u"storagefull", &fullStorage),
    {.name = u"storagepagesize",
     .field = at<RVInstance, storagePageSize>(),
     .form = Form::Choice,
     .choices = pageSizes,
     .absent = u"default"},
    told(u"syntax", &syntax),
    told(u"syntax.data", &storedRows),
    {.name = u"syntax.modified", .field = at<&RVInstance::syntaxModified>(), .form = Form::YesNo},
    {.name = u"table.gridcolumns",
     .inModify = false,
     .listed = false,
     .whose = Whose::Definition,
     .ways = &gridColumns},
    told(u"trailer"),
    told(u"type", &listWays<ownName>),
    told(u"verticalscrollmaximum", &placeWays<Axis::Vertical, verticalScrollMaximum>),
    place(u"verticalscrollposition",
          &changedPlaceWays<Axis::Vertical, verticalScrollPosition, scrollVertically>),
    toldOfContents(u"visualobjects", &listWays<visualObjects>),
    {.name = u"zoom",
     .field = at<&RVInstance::zoom>(),
     .form = Form::Integer,
     .least = 1,
     .most = 32000,
     .keepsOnBadNumber = true,
     .effects = scaled},
};

void* richTextHolder(void* instance) {
    return richTextOf(*static_cast<RVInstance*>(instance)).self();
}

}  // namespace

const AttributeTable& reportProperties() {
    static const AttributeTable table{
        AttributeTable::Part{reportAttributes(), basePart<RVInstance, RVInstance>()},
        AttributeTable::Part{RVRichTextSettings().attributes(), richTextHolder},
        AttributeTable::Part{crosstabProperties(), basePart<RVInstance, RVInstance>()},
        std::span(rows),
    };
    return table;
}

}  // namespace rowvane
