/*
 * Defines the properties of the whole report that are answered or changed while it runs, as a
 * second table beside that of the attributes. Some rows lead to a field of RVInstance, and others
 * have a hook that works out the answer, such as a list of names, a count or the whole syntax. The
 * describe hooks write their answer into the context and return Answer::Done.
 */
#include "core/definition/report_properties.h"

#include "core/control_view.h"
#include "core/definition/describe_write.h"
#include "core/definition/report_lists.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "core/rows/table_block.h"

namespace rowvane {

namespace {

// For properties that change the size of everything shown, so that row heights and the report
// width must be found again along with the layout.
constexpr Effect scaled = Effect::Relayout | Effect::RowHeights | Effect::ReportWidth;

const RVInstance& report(const void* holder) {
    return *static_cast<const RVInstance*>(holder);
}
bool isCrosstab(const void* holder) {
    return report(holder).style == RVPresentationStyle::Crosstab;
}
// Turns a function that returns a text into a describe hook. The function is a template argument,
// so each list gets a hook of its own without storing a pointer.
template <auto list>
Answer describeList(RVDescribeContext& context, void* holder, const Attribute&) {
    answerText(context, list(*static_cast<RVInstance*>(holder)));
    return Answer::Done;
}

// Fixes the second argument of objectNames, because describeList passes only the instance. Asking
// for this list can give names to objects and columns, so it isn't a pure query.
std::u16string allObjects(RVInstance& instance) {
    return objectNames(instance, Listed::ObjectsAndColumns);
}
std::u16string visualObjects(RVInstance& instance) {
    return objectNames(instance, Listed::Objects);
}
// Answers both "name" and "type". The instance is unused, but describeList requires the parameter.
std::u16string ownName(RVInstance&) {
    return u"rowvane";
}
std::u16string aboutObjects(RVInstance&) {
    return u"Objects stand in the bands of a report.\r\nAsk for their names with rowvane.objects.";
}

Answer describeSyntax(RVDescribeContext& context, void* holder, const Attribute&) {
    answerText(context, u"");
    // The root writes into the context directly, instead of returning a text as the lists do.
    report(holder).root->writeSyntax(context);
    return Answer::Done;
}

Answer describeColumnCount(RVDescribeContext& context, void* holder, const Attribute&) {
    const RVTableBlock& table = *report(holder).table;
    int count = 0;
    // Destroyed columns keep their numbers. With 5 columns, one of them destroyed, the answer is
    // 4, although column 5 may still exist.
    for (int column = 1; column <= table.columnCount(); ++column) count += !table.column(column).destroyed;
    answerNumber(context, count);
    return Answer::Done;
}

Answer describeNested(RVDescribeContext& context, void* holder, const Attribute&) {
    answerYesNo(context, report(holder).holdsReports());
    return Answer::Done;
}

// Makes a row for one text of the help settings. The command is a number and therefore has a row
// of its own.
template <auto text>
constexpr Attribute helpTopic(const char16_t* name) {
    return {.name = name, .field = at<&RVInstance::help, text>(), .form = Form::String, .absent = u""};
}

// Reads the zoom of the preview. Negative numbers fit a whole sheet into the window.
bool readPreviewZoom(RVSyntaxContext& context, void* holder, const Attribute&) {
    constexpr std::int32_t most = 32000;
    auto zoom = readInteger(context);
    // A bad value is ignored and counts as success: 40000 leaves the zoom as it was.
    if (!zoom || *zoom > most) return true;
    PrintSettings& print = static_cast<RVInstance*>(holder)->print;
    print.previewFits = *zoom < 0;
    // 150 is stored as 150, and 0 as 100. A negative number only sets previewFits and leaves the
    // last zoom in place until the layout replaces it.
    if (*zoom >= 0) print.previewZoom = *zoom == 0 ? 100 : *zoom;
    return true;
}
// If the zoom depends on the window, it is only known after the layout.
Answer describePreviewZoom(RVDescribeContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    // This must happen before the zoom is read below. Without a view, the answer is the last
    // stored number.
    if (instance.print.previewFits && instance.view) instance.view->bringUpToDate();
    answerNumber(context, instance.print.previewZoom);
    return Answer::Done;
}
constexpr AttributeHooks previewZoom = {.read = readPreviewZoom, .describe = describePreviewZoom};

constexpr AttributeHooks columnCount = {.describe = describeColumnCount},
                         nested = {.describe = describeNested}, syntax = {.describe = describeSyntax};
template <auto list>
constexpr AttributeHooks listHooks = {.describe = describeList<list>};

// For switches that only need a repaint. One that changes sizes, such as showdefinition, needs its
// own row with other effects.
constexpr Attribute yesNo(const char16_t* name, FieldAccess field) {
    return {.name = name, .field = field, .form = Form::YesNo, .effects = Effect::Repaint};
}
// Makes a row for a length that can be set but isn't answered by Describe. Negative numbers are
// outside its range.
constexpr Attribute dataStoreLength(const char16_t* name, FieldAccess field) {
    return {.name = name,
            .field = field,
            .form = Form::Integer,
            .least = 0,
            .keepsOnBadNumber = true,
            .inDescribe = false,
            .listed = false};
}

// The rows "zoom" and "print.preview.zoom" differ in their limits: the first starts at 1, while
// the second gives 0 and negative numbers a meaning and so needs its own reader.
constexpr Attribute rows[] = {
    readOnlyProperty(u"bands", &listHooks<bandNames>, Whose::Definition),
    readOnlyProperty(u"column.count", &columnCount, Whose::Definition),
    dataStoreLength(u"datastoreheight", at<&RVInstance::dataStoreHeight>()),
    dataStoreLength(u"datastorewidth", at<&RVInstance::dataStoreWidth>()),
    readOnlyProperty(u"header"),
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
    readOnlyProperty(u"name", &listHooks<ownName>),
    readOnlyProperty(u"nested", &nested, Whose::Definition),
    readOnlyProperty(u"objects", &listHooks<allObjects>, Whose::Definition),
    {.name = u"objects.group", .inModify = false, .listed = false, .hooks = &listHooks<aboutObjects>},
    {.name = u"print.preview.rulers",
     .field = at<&RVInstance::print, &PrintSettings::previewRulers>(),
     .form = Form::YesNo,
     .effects = scaled},
    {.name = u"print.preview.zoom",
     .field = at<&RVInstance::print, &PrintSettings::previewZoom>(),
     .form = Form::Integer,
     .effects = scaled,
     .hooks = &previewZoom},
    {.name = u"readonly",
     .field = at<&RVInstance::readOnly>(),
     .form = Form::YesNo,
     .effects = Effect::Repaint,
     .fixedIf = isCrosstab},
    yesNo(u"replacetabwithspace", at<&RVInstance::tabsAsBlanks>()),
    yesNo(u"scrollbypage", at<&RVInstance::scrollsByPage>()),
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
    readOnlyProperty(u"syntax", &syntax),
    {.name = u"syntax.modified", .field = at<&RVInstance::syntaxModified>(), .form = Form::YesNo},
    readOnlyProperty(u"trailer"),
    readOnlyProperty(u"type", &listHooks<ownName>),
    readOnlyProperty(u"visualobjects", &listHooks<visualObjects>, Whose::Definition),
    {.name = u"zoom",
     .field = at<&RVInstance::zoom>(),
     .form = Form::Integer,
     .least = 1,
     .most = 32000,
     .keepsOnBadNumber = true,
     .effects = scaled},
};

}  // namespace

// Appends the text unchanged and marks the question as answered, which also holds for an empty
// text.
void answerDocument(RVDescribeContext& context, std::u16string_view text) {
    context.output += text;
    context.answered = true;
}

const AttributeTable& reportOwnProperties() {
    static const AttributeTable table{std::span(rows)};
    return table;
}

}  // namespace rowvane
