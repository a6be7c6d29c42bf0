/*
 * Builds the table that connects attribute names such as print.copies with fields of RVInstance. A
 * row gives the form of the value, its limits, when it is written and what a change requires.
 * Where a plain read isn't enough, a row points to hooks, which check the value and store it
 * themselves. Predicates and hooks receive the instance as an untyped holder and cast it back, so
 * this table must only be used with an RVInstance. Most readers serve definitions and Modify
 * alike, and ask isChange which of the two rules applies.
 */
#include "core/definition/report_attributes.h"

#include <algorithm>

#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "platform/host_vm.h"

namespace rowvane {

namespace {

// Upper limit shared by the label numbers in Modify and by the rows for paper, print columns and
// rows_per_detail.
constexpr std::int32_t mostShort = 32000;

// Maps the words for label.shape to the numbers of RVGobKind. Both "oval" and "ellipse" give the
// number of Ellipse, so the stored shape doesn't tell which word was read.
constexpr Choice labelShapes[] = {
    {u"rectangle", static_cast<int>(RVGobKind::Rectangle)},
    {u"roundrectangle", static_cast<int>(RVGobKind::RoundRectangle)},
    {u"oval", static_cast<int>(RVGobKind::Ellipse)},
    {u"ellipse", static_cast<int>(RVGobKind::Ellipse)},
};

// The cast is unchecked. The holder has to be the address of an RVInstance itself, not of its
// print or label member, even for rows whose field lies in one of these.
const RVInstance& instanceOf(const void* holder) {
    return *static_cast<const RVInstance*>(holder);
}
bool isGrid(const void* holder) {
    return instanceOf(holder).isGridLike();
}
// Used in two ways by the rows: crosstab.dynamic is tied to it by writtenIf, and processing by
// fixedIf. makeDynamic also calls it, to refuse other styles.
bool isCrosstab(const void* holder) {
    return instanceOf(holder).style == RVPresentationStyle::Crosstab;
}
bool isLabel(const void* holder) {
    return instanceOf(holder).style == RVPresentationStyle::Label;
}
// Exists because writtenIf takes a function and can't negate one. It separates rows_per_detail
// from the label rows, so that a definition has either the one or the others.
bool isNoLabel(const void* holder) {
    return !isLabel(holder);
}
// Decides whether message.title goes into the definition. A title equal to the text of the host is
// left out, because it says nothing about the report itself.
bool hasOwnTitle(const void* holder) {
    const RVInstance& instance = instanceOf(holder);
    // Without a host there is nothing to compare with, so the title counts as the report's own.
    // This test must come first, since the second operand uses the host pointer.
    return !instance.host || instance.messageTitle != instance.host->vmHostGetText();
}
// If messages are only disabled because of the host program or a missing window, this isn't written to the
// definition.
bool isSilentByItself(const void* holder) {
    // Depends on silencedByRun alone and not on the value of noUserPrompt. readSilence clears that
    // flag, so an explicit value is written again.
    return !instanceOf(holder).silencedByRun;
}
// With one column, print.columns.width has no use and is left out. From two columns on it is
// written, even if it is 0.
bool hasPrintColumns(const void* holder) {
    return instanceOf(holder).print.columns > 1;
}

// Tells a change of a running report from the reading of a definition. The readers below use it to
// choose between keeping the old value, replacing the new one, and failing.
bool isChange(const RVSyntaxContext& context) {
    return context.mode == RVSyntaxContext::Mode::Modify;
}

// Reads the number of copies. 0 is treated as 1.
bool readCopies(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto copies = readInteger(context);
    // A missing or negative number never reaches the settings. For example, -3 in Modify leaves
    // the copies as they were and counts as success, but in a definition the function returns
    // false.
    if (!copies || *copies < 0) return isChange(context);
    static_cast<RVInstance*>(holder)->print.copies = std::max(*copies, 1);
    return true;
}

// Reads the name of the printer. If Modify sets an empty name, the default printer is used.
bool readPrinter(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto name = readString(context);
    PrintSettings& print = static_cast<RVInstance*>(holder)->print;
    // This test has to stand before the move below, because a moved string no longer has a
    // reliable content. A name that can't be read has the same effect here as an empty one.
    if (isChange(context) && (!name || name->empty())) print.canUseDefaultPrinter = true;
    if (name) {
        print.printerName = std::move(*name);
        // A replacement was chosen for the previous name, so it must not outlive it. It is dropped
        // even if the new name is the same as the old one.
        print.replacedPrinter.reset();
    }
    // A name that can't be read is tolerated in a definition, where the stored name stays as it
    // was, but it makes Modify fail.
    return name || !isChange(context);
}

// Answers with the printer that printerInUse finds for the instance, which needn't be the name
// stored by readPrinter. If it finds none, the answer is the absent text of the row. The rows
// "print.printername" and "printer" share this function.
Answer describePrinter(RVDescribeContext& context, void*, const Attribute& attribute) {
    auto name = printerInUse(context.instance);
    answerText(context, name ? std::u16string_view(*name) : attribute.absent);
    return Answer::Done;
}

// Modify can only change this if the report specifies a printer.
bool readDefaultPrinter(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto allowed = readYesNo(context);
    PrintSettings& print = static_cast<RVInstance*>(holder)->print;
    // If Modify sends a value while the printer name is empty, the value is read and then dropped,
    // and the function still returns true. A definition isn't restricted like this, so there the
    // order of the two attributes doesn't matter.
    if (allowed && !(isChange(context) && print.printerName.empty())) print.canUseDefaultPrinter = *allowed;
    return allowed.has_value();
}

// Stores whether the report is shown as a preview. Modify can't switch the preview off for a
// report that only exists as pages, since there is no other view to go back to.
bool readPreview(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto preview = readYesNo(context);
    auto& instance = *static_cast<RVInstance*>(holder);
    // For a label, "no" in Modify returns false and leaves the setting alone, while "yes" passes.
    // A definition may contain "no" even for a label, because the last test only applies to
    // Modify.
    if (!preview || (isChange(context) && !*preview && existsOnlyAsPages(instance))) return false;
    instance.print.preview = *preview;
    return true;
}

// In a running control, 0 is replaced by one minute.
bool readInterval(RVSyntaxContext& context, void* holder, const Attribute&) {
    constexpr std::int32_t minute = 60'000;
    auto milliseconds = readInteger(context);
    if (!milliseconds) return false;
    // Only a 0 in Modify becomes 60000 milliseconds. A definition keeps its 0, and negative
    // numbers are stored as they are in both cases.
    static_cast<RVInstance*>(holder)->timerInterval =
        isChange(context) && *milliseconds == 0 ? minute : *milliseconds;
    return true;
}

// Definitions can contain any number. Modify ignores invalid numbers.
bool readLabelNumber(RVSyntaxContext& context, void* holder, const Attribute& attribute) {
    auto number = readInteger(context);
    // Ignoring means returning true without touching the field. With 40000, Modify keeps the old
    // number and reports no error, while a definition stores 40000.
    if (isChange(context) && (!number || *number < 0 || *number > mostShort)) return true;
    if (!number) return false;
    // The field is a variant of pointers, and get_if returns null if it holds another type. The
    // result is used without a test, so this reader may only be attached to rows whose field is a
    // std::int32_t.
    FieldPointer field = attribute.field(holder);
    **std::get_if<std::int32_t*>(&field) = *number;
    return true;
}

// Definitions can contain any number. Invalid numbers mean all pages.
bool readRangeInclude(RVSyntaxContext& context, void* holder, const Attribute&) {
    constexpr std::int32_t most = 2;
    auto number = readInteger(context);
    // Unlike the label numbers, a bad value isn't passed over in silence here. Modify with 3
    // returns false and keeps the old setting, but a definition with 3 stores it.
    if (!number || (isChange(context) && (*number < 0 || *number > most))) return false;
    static_cast<RVInstance*>(holder)->print.pageRangeInclude = *number;
    return true;
}

// An explicit value takes precedence over the setting of the host program, and over a missing window.
bool readSilence(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto silent = readYesNo(context);
    if (!silent) return false;
    auto& instance = *static_cast<RVInstance*>(holder);
    instance.noUserPrompt = *silent;
    // Clearing this flag makes isSilentByItself true, so that the explicit value is written to the
    // definition. Without it, the choice would be lost when the definition is saved.
    instance.silencedByRun = false;
    return true;
}

// Reads the older attribute that is the opposite of crosstab.dynamic.
bool readIgnoreNew(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto ignores = readYesNo(context);
    // The value is inverted: "yes" makes crosstabDynamic false, and "no" makes it true. The row
    // has no field of its own, so this assignment is the only place where the value is kept.
    if (ignores) static_cast<RVInstance*>(holder)->crosstabDynamic = !*ignores;
    return ignores.has_value();
}

// Modify can make a crosstab dynamic, but can't make it static again.
Answer makeDynamic(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto& instance = *static_cast<RVInstance*>(holder);
    // The tests run from left to right, and the value is only read once the first two have passed.
    // A crosstab that is already dynamic therefore fails even with "yes". A value that can't be
    // read counts as "no".
    if (!isCrosstab(holder) || instance.crosstabDynamic || !readYesNo(context).value_or(false))
        return Answer::Failed;
    instance.crosstabDynamic = true;
    return Answer::Done;
}

// Each set names only the hooks that a row needs, and the others keep their defaults. The rows
// store the addresses of these objects, so they have to live as long as the table. The readers
// that ask isChange are used in both modes, whereas makeDynamic is written for Modify alone.
constexpr AttributeHooks copiesHooks = {.read = readCopies},
                         printerHooks = {.read = readPrinter, .describe = describePrinter},
                         defaultPrinterHooks = {.read = readDefaultPrinter},
                         previewHooks = {.read = readPreview}, intervalHooks = {.read = readInterval},
                         labelNumberHooks = {.read = readLabelNumber},
                         rangeIncludeHooks = {.read = readRangeInclude}, silenceHooks = {.read = readSilence},
                         dynamicHooks = {.modify = makeDynamic},
                         ignoreNewHooks = {.read = readIgnoreNew, .modify = makeDynamic};

// Joins two member pointers into one path, so that a row can reach a field inside the print
// settings. For example, printing<&PrintSettings::columns>() leads from an instance to
// instance.print.columns. It is evaluated at compile time, as the constant rows require.
template <auto member>
constexpr FieldAccess printing() {
    return at<&RVInstance::print, member>();
}
// Does the same for the label settings: labels<&LabelSettings::rows>() leads to
// instance.label.rows.
template <auto member>
constexpr FieldAccess labels() {
    return at<&RVInstance::label, member>();
}

// Makes a row for one number of the label sheet. No limits are given in the row, because
// readLabelNumber checks the range itself, and only in Modify. The field must be a std::int32_t,
// as that reader demands.
constexpr Attribute labelNumber(const char16_t* name, FieldAccess field) {
    return {.name = name,
            .field = field,
            .form = Form::Integer,
            .written = Written::Always,
            .writtenIf = isLabel,
            .effects = Effect::Labels,
            .hooks = &labelNumberHooks};
}

// Marks settings that move or resize something on the pages. Settings that only matter to the
// print job, such as print.duplex or print.collate, don't carry it.
constexpr Effect paged = Effect::Relayout;

// The position of a row matters, because definitions are written in this order. A second name for
// a value has a row with Written::Never: "printer" shares its field and hooks with
// "print.printername", so the name is read under both but written once. The rows for
// crosstab.dynamic and crosstab.ignorenew share makeDynamic in the same way, though only the first
// has a field. A new field that affects the layout needs the matching effects here.
constexpr Attribute rows[] = {
    {.name = u"units",
     .field = at<&RVInstance::units>(),
     .form = Form::Integer,
     .least = 0,
     .most = 3,
     .written = Written::Always,
     .inModify = false},
    {.name = u"timer_interval",
     .field = at<&RVInstance::timerInterval>(),
     .form = Form::Integer,
     .written = Written::Always,
     .effects = Effect::Dependencies,  // restarts the timer
     .hooks = &intervalHooks},
    {.name = u"color",
     .field = at<&RVInstance::color>(),
     .form = Form::Integer,
     .written = Written::Always,
     .effects = Effect::Repaint},
    {.name = u"processing",
     .field = at<&RVInstance::style>(),
     .form = Form::Integer,
     .least = 0,
     .most = 9,
     .keepsOnBadNumber = true,
     .written = Written::Always,
     .effects = Effect::Repaint | Effect::RowHeights | Effect::GridLayout,
     .fixedIf = isCrosstab},
    {.name = u"pointer",
     .field = at<&RVInstance::pointer>(),
     .kind = RootKind::Pointer,
     .effects = Effect::Pointer},
    {.name = u"print.printername",
     .field = printing<&PrintSettings::printerName>(),
     .form = Form::String,
     .hooks = &printerHooks},
    {.name = u"printer",
     .field = printing<&PrintSettings::printerName>(),
     .form = Form::String,
     .written = Written::Never,
     .hooks = &printerHooks},
    {.name = u"print.documentname",
     .field = printing<&PrintSettings::documentName>(),
     .form = Form::String,
     .answersEscaped = true},
    {.name = u"print.filename",
     .field = printing<&PrintSettings::fileName>(),
     .form = Form::String,
     .absent = u"",
     .answersEscaped = true},
    {.name = u"print.orientation",
     .field = printing<&PrintSettings::orientation>(),
     .form = Form::Integer,
     .least = 0,
     .most = 3,
     .written = Written::Always,
     .effects = paged},
    {.name = u"print.margin.left",
     .field = printing<&PrintSettings::marginLeft>(),
     .form = Form::Integer,
     .written = Written::Always,
     .effects = paged},
    {.name = u"print.margin.right",
     .field = printing<&PrintSettings::marginRight>(),
     .form = Form::Integer,
     .written = Written::Always,
     .effects = paged},
    {.name = u"print.margin.top",
     .field = printing<&PrintSettings::marginTop>(),
     .form = Form::Integer,
     .written = Written::Always,
     .effects = paged},
    {.name = u"print.margin.bottom",
     .field = printing<&PrintSettings::marginBottom>(),
     .form = Form::Integer,
     .written = Written::Always,
     .effects = paged},
    {.name = u"print.paper.size",
     .field = printing<&PrintSettings::paperSize>(),
     .form = Form::Integer,
     .least = 0,
     .most = mostShort,
     .keepsOnBadNumber = true,
     .written = Written::Always,
     .effects = paged},
    {.name = u"print.paper.source",
     .field = printing<&PrintSettings::paperSource>(),
     .form = Form::Integer,
     .least = 0,
     .most = mostShort,
     .keepsOnBadNumber = true,
     .written = Written::Always},
    {.name = u"print.canusedefaultprinter",
     .field = printing<&PrintSettings::canUseDefaultPrinter>(),
     .form = Form::YesNo,
     .hooks = &defaultPrinterHooks},
    {.name = u"print.preview",
     .field = printing<&PrintSettings::preview>(),
     .form = Form::YesNo,
     .written = Written::Never,
     .effects = Effect::Relayout | Effect::RowHeights | Effect::ReportWidth,
     .hooks = &previewHooks},
    {.name = u"print.prompt", .field = printing<&PrintSettings::prompt>(), .form = Form::YesNo},
    {.name = u"print.buttons", .field = printing<&PrintSettings::buttons>(), .form = Form::YesNo},
    {.name = u"print.preview.buttons",
     .field = printing<&PrintSettings::previewButtons>(),
     .form = Form::YesNo,
     .effects = paged},
    {.name = u"print.preview.outline",
     .field = printing<&PrintSettings::previewOutline>(),
     .form = Form::YesNo,
     .fallback = 1,
     .effects = paged},
    {.name = u"print.cliptext", .field = printing<&PrintSettings::clipText>(), .form = Form::YesNo},
    {.name = u"print.overrideprintjob",
     .field = printing<&PrintSettings::overrideJob>(),
     .form = Form::YesNo},
    {.name = u"htmlrv", .field = at<&RVInstance::htmlRowvane>(), .form = Form::YesNo},
    {.name = u"print.columns",
     .field = printing<&PrintSettings::columns>(),
     .form = Form::Integer,
     .least = 1,
     .most = mostShort,
     .fallback = 1,
     .keepsOnBadNumber = true,
     .effects = paged},
    {.name = u"print.columns.width",
     .field = printing<&PrintSettings::columnsWidth>(),
     .form = Form::Integer,
     .least = 0,
     .keepsOnBadNumber = true,
     .written = Written::Always,
     .writtenIf = hasPrintColumns,
     .effects = paged},
    {.name = u"grid.lines",
     .field = at<&RVInstance::gridLines>(),
     .form = Form::Integer,
     .written = Written::Always,
     .writtenIf = isGrid,
     .effects = Effect::Repaint | Effect::Pointer},
    {.name = u"grid.columnmove",
     .field = at<&RVInstance::gridColumnMove>(),
     .form = Form::YesNo,
     .fallback = 1,
     .writtenIf = isGrid},
    {.name = u"selected.mouse",
     .field = at<&RVInstance::selectedMouse>(),
     .form = Form::YesNo,
     .written = Written::Always},
    {.name = u"row.resize",
     .field = at<&RVInstance::rowResize>(),
     .form = Form::Integer,
     .least = 0,
     .keepsOnBadNumber = true,
     .effects = Effect::Repaint},
    {.name = u"crosstab.dynamic",
     .field = at<&RVInstance::crosstabDynamic>(),
     .form = Form::YesNo,
     .writtenIf = isCrosstab,
     .effects = Effect::CrosstabRebuild,
     .inDescribe = false,
     .listed = false,
     .hooks = &dynamicHooks},
    {.name = u"crosstab.ignorenew",
     .written = Written::Never,
     .effects = Effect::CrosstabRebuild,
     .inDescribe = false,
     .listed = false,
     .hooks = &ignoreNewHooks},

    {.name = u"label.name",
     .field = labels<&LabelSettings::name>(),
     .form = Form::String,
     .answersEscaped = true,
     .written = Written::Always,
     .writtenIf = isLabel,
     .effects = Effect::Labels},
    labelNumber(u"label.width", labels<&LabelSettings::width>()),
    labelNumber(u"label.height", labels<&LabelSettings::height>()),
    labelNumber(u"label.rows", labels<&LabelSettings::rows>()),
    labelNumber(u"label.rows.spacing", labels<&LabelSettings::rowSpacing>()),
    labelNumber(u"label.columns", labels<&LabelSettings::columns>()),
    labelNumber(u"label.columns.spacing", labels<&LabelSettings::columnSpacing>()),
    {.name = u"label.topdown",
     .field = labels<&LabelSettings::topDown>(),
     .form = Form::YesNo,
     .written = Written::Always,
     .writtenIf = isLabel,
     .effects = Effect::Labels},
    {.name = u"label.sheet",
     .field = labels<&LabelSettings::sheet>(),
     .form = Form::YesNo,
     .written = Written::Always,
     .writtenIf = isLabel,
     .effects = Effect::Labels},
    {.name = u"label.shape",
     .field = labels<&LabelSettings::shape>(),
     .form = Form::Choice,
     .choices = labelShapes,
     .written = Written::Always,
     .writtenIf = isLabel,
     .effects = Effect::Labels},
    labelNumber(u"label.ellipse_height", labels<&LabelSettings::ellipseHeight>()),
    labelNumber(u"label.ellipse_width", labels<&LabelSettings::ellipseWidth>()),
    {.name = u"rows_per_detail",
     .field = at<&RVInstance::rowsPerDetail>(),
     .form = Form::Integer,
     .least = 1,
     .most = mostShort,
     .fallback = 1,
     .writtenIf = isNoLabel,
     .inModify = false},

    {.name = u"message.title",
     .field = at<&RVInstance::messageTitle>(),
     .form = Form::String,
     .answersEscaped = true,
     .writtenIf = hasOwnTitle},
    {.name = u"print.copies",
     .field = printing<&PrintSettings::copies>(),
     .form = Form::Integer,
     .least = 0,
     .fallback = 1,
     .keepsOnBadNumber = true,
     .hooks = &copiesHooks},
    {.name = u"print.collate",
     .field = printing<&PrintSettings::collate>(),
     .form = Form::YesNo,
     .fallback = 1},
    {.name = u"print.color",
     .field = printing<&PrintSettings::color>(),
     .form = Form::Integer,
     .least = 0,
     .most = 2,
     .keepsOnBadNumber = true},
    {.name = u"print.duplex",
     .field = printing<&PrintSettings::duplex>(),
     .form = Form::Integer,
     .least = 0,
     .most = 3,
     .keepsOnBadNumber = true},
    {.name = u"print.quality",
     .field = printing<&PrintSettings::quality>(),
     .form = Form::Integer,
     .least = 0,
     .most = 4,
     .keepsOnBadNumber = true},
    {.name = u"print.scale",
     .field = printing<&PrintSettings::scale>(),
     .form = Form::Integer,
     .least = 0,
     .keepsOnBadNumber = true,
     .effects = paged},
    {.name = u"print.page.range",
     .field = printing<&PrintSettings::pageRange>(),
     .form = Form::String,
     .absent = u"",
     .answersEscaped = true},
    {.name = u"print.page.rangeinclude",
     .field = printing<&PrintSettings::pageRangeInclude>(),
     .form = Form::Integer,
     .hooks = &rangeIncludeHooks},
    {.name = u"print.custompage.width",
     .field = printing<&PrintSettings::customWidth>(),
     .form = Form::Integer,
     .least = 1,
     .effects = paged},
    {.name = u"print.custompage.length",
     .field = printing<&PrintSettings::customLength>(),
     .form = Form::Integer,
     .least = 1,
     .effects = paged},
    {.name = u"font.bias",
     .field = at<&RVInstance::fontBias>(),
     .form = Form::Integer,
     .effects = Effect::Relayout},
    {.name = u"nouserprompt",
     .field = at<&RVInstance::noUserPrompt>(),
     .form = Form::YesNo,
     .writtenIf = isSilentByItself,
     .hooks = &silenceHooks},
    {.name = u"hidegrayline",
     .field = at<&RVInstance::hideGrayLine>(),
     .form = Form::YesNo,
     .effects = Effect::Repaint},
    {.name = u"grid.color",
     .field = at<&RVInstance::gridColor>(),
     .form = Form::Integer,
     .fallback = -1,
     .inDescribe = false,
     .inModify = false,
     .listed = false},
    {.name = u"ole.client.class",
     .field = at<&RVInstance::oleClientClass>(),
     .form = Form::String,
     .answersEscaped = true},
    {.name = u"ole.client.name",
     .field = at<&RVInstance::oleClientName>(),
     .form = Form::String,
     .answersEscaped = true},
};

}  // namespace

bool existsOnlyAsPages(const RVInstance& instance) {
    // The answer is worked out on each call and not stored, so it follows a change of the style or
    // of the contained reports at once.
    return instance.style == RVPresentationStyle::Label || instance.holdsReports();
}

const AttributeTable& reportAttributes() {
    // Built on the first call and then shared by all instances. This is possible because the rows
    // contain paths to fields and no values. The span refers to an array with static lifetime, so
    // it stays valid.
    static const AttributeTable table{std::span(rows)};
    return table;
}

}  // namespace rowvane
