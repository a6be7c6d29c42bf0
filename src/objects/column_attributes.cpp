#include "objects/column_attributes.h"

#include <algorithm>

#include "core/attributes/colors.h"
#include "core/control_view.h"
#include "core/definition/describe.h"
#include "core/definition/describe_write.h"
#include "core/definition/syntax_read.h"
#include "core/instance.h"
#include "objects/column_data.h"
#include "objects/column_gob.h"
#include "objects/column_number.h"
#include "platform/draw/system_table.h"

namespace rowvane {

namespace {

using Kind = RVEditStyleKind;
using Column = RVColumnGob;

constexpr std::int32_t mostShort = 32000;
constexpr std::int32_t mostStored = 65535;

constexpr RVColor systemColor(SystemColor color) {
    return systemColorFlag | static_cast<RVColor>(color);
}

// The prefixes of the attributes of each edit style.
struct StylePrefix {
    std::u16string_view prefix;
    Kind kind;
};
constexpr StylePrefix stylePrefixes[] = {
    {u"edit.", Kind::Edit},
    {u"inkedit.", Kind::InkEdit},
    {u"ddlb.", Kind::DropDownList},
    {u"ddrv.", Kind::DropDownReport},
    {u"checkbox.", Kind::CheckBox},
    {u"editmask.", Kind::EditMask},
    {u"radiobuttons.", Kind::RadioButtons},
};

std::u16string_view styleName(Kind kind) {
    for (const StylePrefix& style : stylePrefixes)
        if (style.kind == kind) return style.prefix.substr(0, style.prefix.size() - 1);
    return u"?";
}

constexpr Choice cases[] = {{u"any", 0}, {u"upper", 1}, {u"lower", 2}};
constexpr Choice numberedCases[] = {{u"any", 0}, {u"upper", 1}, {u"lower", 2},
                                    {u"0", 0},   {u"1", 1},     {u"2", 2}};

template <Kind kind>
bool hasStyle(const void* holder) {
    return static_cast<const Column*>(holder)->editStyle == kind;
}
bool hasSpinIncrement(const void* holder) {
    const EditMaskStyle& mask = static_cast<const Column*>(holder)->editMask;
    return hasStyle<Kind::EditMask>(holder) && (mask.spin || mask.spinIncrement != 0);
}
bool hasInk(const void* holder) {
    return static_cast<const Column*>(holder)->hasInk;
}
// Columns with another edit style keep this attribute, in case they get a mask later.
bool hasFormatOption(const void* holder) {
    return hasStyle<Kind::EditMask>(holder) || static_cast<const Column*>(holder)->editMask.useFormat;
}
bool hasOther(const void* holder) {
    return hasStyle<Kind::CheckBox>(holder) && !static_cast<const Column*>(holder)->checkBox.other.empty();
}

template <auto style, auto member>
constexpr FieldAccess in() {
    return at<style, member>();
}

constexpr Effect edited = Effect::Repaint | Effect::Editor;

template <Kind kind>
constexpr Attribute option(const char16_t* name, FieldAccess field, Written written = Written::Always,
                           bool fallback = false) {
    return {.name = name,
            .field = field,
            .form = Form::YesNo,
            .fallback = fallback,
            .written = written,
            .writtenIf = hasStyle<kind>,
            .effects = edited};
}
template <Kind kind>
constexpr Attribute amount(const char16_t* name, FieldAccess field, Written written = Written::Always) {
    return {.name = name,
            .field = field,
            .form = Form::Integer,
            .written = written,
            .writtenIf = hasStyle<kind>,
            .effects = edited};
}
template <Kind kind, Form form = Form::String>
constexpr Attribute text(const char16_t* name, FieldAccess field, Written written = Written::WhenSet) {
    return {.name = name,
            .field = field,
            .form = form,
            .written = written,
            .writtenIf = hasStyle<kind>,
            .effects = edited};
}
template <Kind kind>
constexpr Attribute caseRow(const char16_t* name, FieldAccess field, std::span<const Choice> words,
                            Written written) {
    return {.name = name,
            .field = field,
            .form = Form::Choice,
            .choices = words,
            .written = written,
            .writtenIf = hasStyle<kind>,
            .effects = edited};
}

bool readLimit(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto limit = readInteger(context);
    if (!limit) return false;
    const bool isStatement = context.mode == RVSyntaxContext::Mode::Definition;
    if (!isStatement && (*limit < 0 || *limit > mostStored)) return false;
    static_cast<Column*>(holder)->limit = isStatement ? std::clamp(*limit, 0, mostShort) : *limit;
    return true;
}
constexpr AttributeHooks limitHooks = {.read = readLimit};

bool readRadioColumns(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto columns = readInteger(context);
    if (!columns) return false;
    const bool isStatement = context.mode == RVSyntaxContext::Mode::Definition;
    if (!isStatement && (*columns < 1 || *columns > mostStored)) return false;
    static_cast<Column*>(holder)->radioButtons.columns =
        isStatement ? std::clamp(*columns, 1, mostShort) : *columns;
    return true;
}
constexpr AttributeHooks radioColumnsHooks = {.read = readRadioColumns};

template <Kind kind>
constexpr Attribute limitRow(const char16_t* name) {
    return {.name = name,
            .field = at<&Column::limit>(),
            .form = Form::Integer,
            .written = Written::Always,
            .writtenIf = hasStyle<kind>,
            .effects = Effect::Editor,
            .hooks = &limitHooks};
}
template <Kind kind>
constexpr Attribute imeRow(const char16_t* name) {
    return amount<kind>(name, at<&Column::imeMode>());
}

bool readAccelerator(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto character = readString(context);
    bool statement = context.mode == RVSyntaxContext::Mode::Definition;
    if (!character || character->empty() || (statement && character->size() != 1)) return false;
    static_cast<Column*>(holder)->accelerator = character->substr(0, 1);
    return true;
}
constexpr AttributeHooks acceleratorHooks = {.read = readAccelerator};

bool readValidateCode(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto value = readYesNo(context);
    if (!value) return false;
    EditStyle& edit = static_cast<Column*>(holder)->edit;
    edit.validateCode = *value;
    edit.codeTable |= *value;
    return true;
}
constexpr AttributeHooks validateCodeHooks = {.read = readValidateCode};

bool readListLines(RVSyntaxContext& context, void* holder, const Attribute&) {
    auto lines = readInteger(context);
    if (!lines || *lines < 0) return false;
    static_cast<Column*>(holder)->dropDownReport.lines = *lines > mostShort ? 0 : *lines;
    return true;
}
constexpr AttributeHooks linesHooks = {.read = readListLines};

// For attributes that are set in the statement and can't be described.
constexpr AttributeHooks notDescribable = {
    .describe = [](RVDescribeContext&, void*, const Attribute&) { return Answer::Failed; }};

bool writesRowInDetail(const void* holder) {
    return static_cast<const Column*>(holder)->rowInDetail > 1;
}

constexpr Attribute placeRows[] = {
    columnNumberRow(at<&Column::column>()),
    {.name = u"row_in_detail",
     .field = at<&Column::rowInDetail>(),
     .form = Form::Integer,
     .least = 1,
     .written = Written::Always,
     .writtenIf = writesRowInDetail,
     .inModify = false,
     .hooks = &notDescribable},
};

constexpr Attribute appearanceRows[] = {
    appearanceRow(u"color", at<&Column::color>()),
    borderRow(at<Column, &RVGob::border>()),
    {.name = u"accent",
     .field = at<Column, &RVGob::border>(),
     .written = Written::Never,
     .effects = Effect::Repaint,
     .listed = false},
    {.name = u"alignment", .field = at<&Column::alignment>(), .effects = edited | Effect::Dependencies},
    appearanceRow(u"format", at<&Column::format>(), RootKind::Format),
    {.name = u"protect",
     .field = at<&Column::protect>(),
     .absent = u"0",
     .effects = Effect::Editor | Effect::Dependencies},
    {.name = u"bitmapname",
     .field = at<&Column::bitmapName>(),
     .form = Form::YesNo,
     .effects = Effect::Repaint},
    {.name = u"accelerator",
     .field = at<&Column::accelerator>(),
     .form = Form::String,
     .hooks = &acceleratorHooks},
};

#define IN(style, member) in<&Column::style, &std::remove_cvref_t<decltype(Column::style)>::member>()

constexpr AttributeHooks styleHooks = {
    .describe = [](RVDescribeContext& context, void* holder, const Attribute&) {
        answerText(context, styleName(static_cast<Column*>(holder)->editStyle));
        return Answer::Done;
    }};

constexpr Attribute editRows[] = {
    {.name = u"edit.style", .inStatement = false, .inModify = false, .hooks = &styleHooks},
    {.name = u"edit.name", .field = at<&Column::editName>(), .form = Form::String},
    {.name = u"edit.format",
     .field = IN(edit, format),
     .kind = RootKind::Format,
     .writtenIf = hasStyle<Kind::Edit>,
     .effects = edited},
    option<Kind::Edit>(u"edit.focusrectangle", IN(edit, focusRectangle), Written::WhenSet, true),
    option<Kind::Edit>(u"edit.autohscroll", IN(edit, autoHScroll)),
    option<Kind::Edit>(u"edit.autoselect", IN(edit, autoSelect)),
    option<Kind::Edit>(u"edit.autovscroll", IN(edit, autoVScroll)),
    caseRow<Kind::Edit>(u"edit.case", IN(edit, textCase), numberedCases, Written::Always),
    option<Kind::Edit>(u"edit.codetable", IN(edit, codeTable)),
    option<Kind::Edit>(u"edit.displayonly", IN(edit, displayOnly)),
    option<Kind::Edit>(u"edit.hscrollbar", IN(edit, hScrollBar)),
    imeRow<Kind::Edit>(u"edit.imemode"),
    limitRow<Kind::Edit>(u"edit.limit"),
    option<Kind::Edit>(u"edit.password", IN(edit, password)),
    option<Kind::Edit>(u"edit.vscrollbar", IN(edit, vScrollBar)),
    {.name = u"edit.validatecode",
     .field = IN(edit, validateCode),
     .form = Form::YesNo,
     .written = Written::Always,
     .writtenIf = hasStyle<Kind::Edit>,
     .effects = edited,
     .hooks = &validateCodeHooks},
    option<Kind::Edit>(u"edit.nilisnull", IN(edit, nilIsNull)),
    option<Kind::Edit>(u"edit.required", IN(edit, required)),
};

// Returns the status of the ink recognition in the current cell.
constexpr AttributeHooks inkStatusHooks = {
    .read = [](RVSyntaxContext& context, void*,
               const Attribute&) { return readInteger(context).has_value(); },
    .describe =
        [](RVDescribeContext& context, void* holder, const Attribute&) {
            const RVInstance& instance = context.instance;
            const bool isHere = instance.view && currentColumnObject(instance) == holder;
            answerNumber(context, isHere ? instance.view->inkStatus() : 0);
            return Answer::Done;
        }};

constexpr Attribute inkEditRows[] = {
    option<Kind::InkEdit>(u"inkedit.focusrectangle", IN(inkEdit, focusRectangle), Written::WhenSet, true),
    option<Kind::InkEdit>(u"inkedit.autoselect", IN(inkEdit, autoSelect)),
    option<Kind::InkEdit>(u"inkedit.displayonly", IN(inkEdit, displayOnly)),
    option<Kind::InkEdit>(u"inkedit.hscrollbar", IN(inkEdit, hScrollBar)),
    imeRow<Kind::InkEdit>(u"inkedit.imemode"),
    limitRow<Kind::InkEdit>(u"inkedit.limit"),
    option<Kind::InkEdit>(u"inkedit.vscrollbar", IN(inkEdit, vScrollBar)),
    option<Kind::InkEdit>(u"inkedit.nilisnull", IN(inkEdit, nilIsNull)),
    option<Kind::InkEdit>(u"inkedit.required", IN(inkEdit, required)),
    {.name = u"inkedit.factoid",
     .field = IN(inkEdit, factoid),
     .form = Form::String,
     .absent = u"DEFAULT",
     .answersEscaped = true,
     .writtenIf = hasStyle<Kind::InkEdit>,
     .effects = edited},
    option<Kind::InkEdit>(u"inkedit.usemouseforinput", IN(inkEdit, useMouse)),
    option<Kind::InkEdit>(u"inkedit.insertastext", IN(inkEdit, insertAsText)),
    amount<Kind::InkEdit>(u"inkedit.recognitiontimer", IN(inkEdit, recognitionTimer)),
    amount<Kind::InkEdit>(u"inkedit.inkmode", IN(inkEdit, inkMode)),
    option<Kind::InkEdit>(u"inkedit.autohscroll", IN(inkEdit, autoHScroll), Written::WhenSet),
    option<Kind::InkEdit>(u"inkedit.autovscroll", IN(inkEdit, autoVScroll), Written::WhenSet),
    option<Kind::InkEdit>(u"inkedit.editbar", IN(inkEdit, editBar), Written::WhenSet),
    caseRow<Kind::InkEdit>(u"inkedit.case", IN(inkEdit, textCase), numberedCases, Written::WhenSet),
    {.name = u"inkedit.zoomfactor",
     .field = IN(inkEdit, zoomFactor),
     .form = Form::Integer,
     .fallback = 1,
     .writtenIf = hasStyle<Kind::InkEdit>,
     .effects = edited},
    {.name = u"inkedit.status", .form = Form::Integer, .hooks = &inkStatusHooks},
    // Attributes of the style Edit that don't apply to InkEdit.
    {.name = u"inkedit.codetable", .inStatement = false, .inModify = false},
    {.name = u"inkedit.format", .inStatement = false, .inModify = false},
    {.name = u"inkedit.password", .inStatement = false, .inModify = false},
    {.name = u"inkedit.validatecode", .inStatement = false, .inModify = false},
};

constexpr Attribute dropDownListRows[] = {
    option<Kind::DropDownList>(u"ddlb.allowedit", IN(dropDownList, allowEdit)),
    option<Kind::DropDownList>(u"ddlb.autohscroll", IN(dropDownList, autoHScroll)),
    imeRow<Kind::DropDownList>(u"ddlb.imemode"),
    limitRow<Kind::DropDownList>(u"ddlb.limit"),
    option<Kind::DropDownList>(u"ddlb.showlist", IN(dropDownList, showList)),
    option<Kind::DropDownList>(u"ddlb.sorted", IN(dropDownList, sorted)),
    option<Kind::DropDownList>(u"ddlb.useasborder", IN(dropDownList, useAsBorder)),
    option<Kind::DropDownList>(u"ddlb.vscrollbar", IN(dropDownList, vScrollBar)),
    caseRow<Kind::DropDownList>(u"ddlb.case", IN(dropDownList, textCase), cases, Written::WhenSet),
    option<Kind::DropDownList>(u"ddlb.nilisnull", IN(dropDownList, nilIsNull)),
    option<Kind::DropDownList>(u"ddlb.required", IN(dropDownList, required)),
};

constexpr Attribute checkBoxRows[] = {
    option<Kind::CheckBox>(u"checkbox.lefttext", IN(checkBox, leftText)),
    option<Kind::CheckBox>(u"checkbox.scale", IN(checkBox, scale)),
    option<Kind::CheckBox>(u"checkbox.threed", IN(checkBox, threeD)),
    option<Kind::CheckBox>(u"checkbox.3d", IN(checkBox, threeD), Written::Never),
    text<Kind::CheckBox>(u"checkbox.text", IN(checkBox, text), Written::Always),
    text<Kind::CheckBox>(u"checkbox.on", IN(checkBox, on), Written::Always),
    text<Kind::CheckBox>(u"checkbox.off", IN(checkBox, off), Written::Always),
    {.name = u"checkbox.other",
     .field = IN(checkBox, other),
     .form = Form::String,
     .writtenIf = hasOther,
     .effects = edited},
};

constexpr Attribute radioButtonsRows[] = {
    {.name = u"radiobuttons.columns",
     .field = IN(radioButtons, columns),
     .form = Form::Integer,
     .written = Written::Always,
     .writtenIf = hasStyle<Kind::RadioButtons>,
     .effects = edited,
     .hooks = &radioColumnsHooks},
    option<Kind::RadioButtons>(u"radiobuttons.lefttext", IN(radioButtons, leftText)),
    option<Kind::RadioButtons>(u"radiobuttons.scale", IN(radioButtons, scale)),
    option<Kind::RadioButtons>(u"radiobuttons.threed", IN(radioButtons, threeD)),
    option<Kind::RadioButtons>(u"radiobuttons.3d", IN(radioButtons, threeD), Written::Never),
};

constexpr Attribute dropDownReportRows[] = {
    option<Kind::DropDownReport>(u"ddrv.allowedit", IN(dropDownReport, allowEdit)),
    option<Kind::DropDownReport>(u"ddrv.autohscroll", IN(dropDownReport, autoHScroll)),
    option<Kind::DropDownReport>(u"ddrv.autoretrieve", IN(dropDownReport, autoRetrieve)),
    option<Kind::DropDownReport>(u"ddrv.useasborder", IN(dropDownReport, useAsBorder)),
    caseRow<Kind::DropDownReport>(u"ddrv.case", IN(dropDownReport, textCase), cases, Written::WhenSet),
    text<Kind::DropDownReport, Form::Word>(u"ddrv.datacolumn", IN(dropDownReport, dataColumn)),
    text<Kind::DropDownReport, Form::Word>(u"ddrv.displaycolumn", IN(dropDownReport, displayColumn)),
    option<Kind::DropDownReport>(u"ddrv.hscrollbar", IN(dropDownReport, hScrollBar)),
    option<Kind::DropDownReport>(u"ddrv.hsplitscroll", IN(dropDownReport, hSplitScroll)),
    imeRow<Kind::DropDownReport>(u"ddrv.imemode"),
    limitRow<Kind::DropDownReport>(u"ddrv.limit"),
    text<Kind::DropDownReport, Form::Word>(u"ddrv.name", IN(dropDownReport, name)),
    option<Kind::DropDownReport>(u"ddrv.nilisnull", IN(dropDownReport, nilIsNull)),
    amount<Kind::DropDownReport>(u"ddrv.percentwidth", IN(dropDownReport, percentWidth)),
    {.name = u"ddrv.lines",
     .field = IN(dropDownReport, lines),
     .form = Form::Integer,
     .writtenIf = hasStyle<Kind::DropDownReport>,
     .effects = edited,
     .hooks = &linesHooks},
    option<Kind::DropDownReport>(u"ddrv.required", IN(dropDownReport, required)),
    option<Kind::DropDownReport>(u"ddrv.showlist", IN(dropDownReport, showList)),
    option<Kind::DropDownReport>(u"ddrv.vscrollbar", IN(dropDownReport, vScrollBar)),
};

constexpr Attribute calendarColor(const char16_t* name, FieldAccess field, RVColor fallback) {
    return {.name = name,
            .field = field,
            .form = Form::Integer,
            .fallback = static_cast<std::int32_t>(fallback),
            .writtenIf = hasStyle<Kind::EditMask>,
            .effects = edited};
}

constexpr Attribute editMaskRows[] = {
    option<Kind::EditMask>(u"editmask.focusrectangle", IN(editMask, focusRectangle)),
    option<Kind::EditMask>(u"editmask.autoskip", IN(editMask, autoSkip)),
    option<Kind::EditMask>(u"editmask.required", IN(editMask, required)),
    option<Kind::EditMask>(u"editmask.readonly", IN(editMask, readOnly)),
    option<Kind::EditMask>(u"editmask.codetable", IN(editMask, codeTable)),
    option<Kind::EditMask>(u"editmask.ddcalendar", IN(editMask, calendar)),
    {.name = u"editmask.ddcal_alignright",
     .field = IN(editMask, calendarRight),
     .form = Form::YesNo,
     .writtenIf = hasStyle<Kind::EditMask>,
     .effects = edited},
    calendarColor(u"editmask.ddcal_textcolor", IN(editMask, textColor), windowTextColor),
    calendarColor(u"editmask.ddcal_backcolor", IN(editMask, backColor), windowColor),
    calendarColor(u"editmask.ddcal_titletextcolor", IN(editMask, titleTextColor),
                  systemColor(COLOR_HIGHLIGHTTEXT)),
    calendarColor(u"editmask.ddcal_titlebackcolor", IN(editMask, titleBackColor),
                  systemColor(COLOR_HIGHLIGHT)),
    calendarColor(u"editmask.ddcal_trailingtextcolor", IN(editMask, trailingTextColor),
                  systemColor(COLOR_GRAYTEXT)),
    option<Kind::EditMask>(u"editmask.spin", IN(editMask, spin)),
    {.name = u"editmask.useformat",
     .field = IN(editMask, useFormat),
     .form = Form::YesNo,
     .written = Written::Always,
     .writtenIf = hasFormatOption,
     .effects = edited},
    {.name = u"editmask.spinincr",
     .field = IN(editMask, spinIncrement),
     .form = Form::Integer,
     .written = Written::Always,
     .writtenIf = hasSpinIncrement,
     .effects = edited},
    {.name = u"editmask.spinrange",
     .field = IN(editMask, spinRange),
     .form = Form::String,
     .answersEscaped = true,
     .writtenIf = hasStyle<Kind::EditMask>,
     .effects = edited},
    {.name = u"editmask.mask",
     .field = IN(editMask, mask),
     .kind = RootKind::Text,
     .writtenIf = hasStyle<Kind::EditMask>,
     .effects = edited},
    imeRow<Kind::EditMask>(u"editmask.imemode"),
};

constexpr Attribute inkSwitch(const char16_t* name, FieldAccess field) {
    return {.name = name,
            .field = field,
            .form = Form::YesNo,
            .written = Written::Always,
            .writtenIf = hasInk,
            .effects = edited};
}
constexpr Attribute inkNumber(const char16_t* name, FieldAccess field) {
    return {.name = name,
            .field = field,
            .form = Form::Integer,
            .written = Written::Always,
            .writtenIf = hasInk,
            .effects = edited};
}
constexpr Attribute inkRows[] = {
    inkSwitch(u"ink.ignorepressure", IN(ink, ignorePressure)),
    inkSwitch(u"ink.fittocurve", IN(ink, fitToCurve)),
    inkSwitch(u"ink.antialiased", IN(ink, antialiased)),
    inkNumber(u"ink.color", IN(ink, color)),
    inkNumber(u"ink.width", IN(ink, width)),
    inkNumber(u"ink.height", IN(ink, height)),
    inkNumber(u"ink.pentip", IN(ink, penTip)),
    inkNumber(u"ink.transparency", IN(ink, transparency)),
    inkNumber(u"ink.rasteroperation", IN(ink, rasterOperation)),
};
#undef IN

// While a report is shown, the value is a number instead of yes or no.
Answer modifyWidthAutosize(RVSyntaxContext& context, void* holder, const Attribute&) {
    const auto value = readInteger(context);
    if (!value) return Answer::Failed;
    static_cast<Column*>(holder)->widthAutosize = *value != 0;
    return Answer::Done;
}
constexpr AttributeHooks widthAutosizeHooks = {.modify = modifyWidthAutosize};

constexpr Attribute criteriaRows[] = {
    switchRow(u"criteria.required", at<&Column::criteriaRequired>(), false, Written::Always),
    switchRow(u"criteria.override_edit", at<&Column::criteriaOverrideEdit>(), false, Written::Always),
    {.name = u"crosstab.repeat",
     .field = at<&Column::crosstabRepeat>(),
     .form = Form::YesNo,
     .written = Written::Always,
     .inModify = false,
     .listed = false,
     .hooks = &notDescribable},
    switchRow(u"multiline", at<&Column::multiLine>(), false, Written::WhenSet),
    switchRow(u"lineremove", at<&Column::lineRemove>(), false, Written::WhenSet),
    {.name = u"width.autosize",
     .field = at<Column, &RVGob::widthAutosize>(),
     .form = Form::YesNo,
     .answersOneZero = true,
     .hooks = &widthAutosizeHooks},
    {.name = u"useinternalleading",
     .field = at<&Column::useInternalLeading>(),
     .form = Form::YesNo,
     .written = Written::Never,
     .effects = Effect::Repaint | Effect::RowHeights,
     .inStatement = false},
};

bool readTabSequence(RVSyntaxContext& context, void* holder, const Attribute&) {
    const auto sequence = readInteger(context);
    if (!sequence) return false;
    static_cast<Column*>(holder)->tabSequence =
        *sequence < 0 || *sequence == Column::neverReached ? 0 : *sequence;
    return true;
}
constexpr AttributeHooks tabHooks = {.read = readTabSequence};

constexpr Attribute tabRows[] = {
    {.name = u"tabsequence",
     .field = at<&Column::tabSequence>(),
     .form = Form::Integer,
     .written = Written::Always,
     .effects = Effect::Editor | Effect::GridResort,
     .hooks = &tabHooks},
};

// Passes the attribute on to the column of the data source.
constexpr AttributeHooks sourceHooks = {
    .describe =
        [](RVDescribeContext& context, void* holder, const Attribute& attribute) {
            return describeTableColumn(context, static_cast<Column*>(holder)->column, attribute.name);
        },
    .modify =
        [](RVSyntaxContext& context, void* holder, const Attribute& attribute) {
            return modifyTableColumn(context, static_cast<Column*>(holder)->column, attribute.name);
        }};
constexpr Attribute sourceRow(const char16_t* name, bool inModify = true) {
    return {.name = name, .inStatement = false, .inModify = inModify, .hooks = &sourceHooks};
}
constexpr Attribute sourceRows[] = {
    sourceRow(u"binaryhex", false),
    sourceRow(u"coltype", false),
    sourceRow(u"compute", false),
    sourceRow(u"criteria.dialog"),
    sourceRow(u"dbalias"),
    sourceRow(u"dbname"),
    sourceRow(u"identity"),
    sourceRow(u"initial"),
    sourceRow(u"key"),
    sourceRow(u"update"),
    sourceRow(u"updatewhereclause"),
    sourceRow(u"validation"),
    sourceRow(u"validationmsg"),
    sourceRow(u"values"),
};

}  // namespace

std::optional<Kind> styleOf(std::u16string_view keyword) {
    if (keyword == u"edit.name" || keyword == u"edit.style" || keyword == u"editmask.useformat")
        return std::nullopt;
    for (const StylePrefix& style : stylePrefixes)
        if (keyword.starts_with(style.prefix)) return style.kind;
    return std::nullopt;
}

bool isOfDataSource(const Attribute& attribute) {
    return attribute.hooks == &sourceHooks;
}
RVColumnGob::RVColumnGob()
    : RVGob(RVGobKind::Column),
      edit{.autoSelect = true, .focusRectangle = true},
      dropDownList{},
      checkBox{.scale = true},
      radioButtons{.scale = true, .columns = 1},
      dropDownReport{.autoRetrieve = true, .useAsBorder = true, .percentWidth = 100},
      editMask{.focusRectangle = true,
               .textColor = windowTextColor,
               .titleTextColor = systemColor(COLOR_HIGHLIGHTTEXT),
               .trailingTextColor = systemColor(COLOR_GRAYTEXT),
               .backColor = windowColor,
               .titleBackColor = systemColor(COLOR_HIGHLIGHT)},
      inkEdit{.autoSelect = true, .focusRectangle = true, .insertAsText = true, .zoomFactor = 1} {}

const AttributeTable& RVColumnGob::attributes() const {
    static const AttributeTable table{
        AttributeTable::Part{gobAttributes(), basePart<Column, RVGob>()},
        std::span(placeRows),
        AttributeTable::Part{gobPlaceAttributes(), memberPart<Column, &RVGob::place>()},
        std::span(appearanceRows),
        AttributeTable::Part{htmlLinkAttributes(), memberPart<&Column::htmlLink>()},
        AttributeTable::Part{htmlValueAttributes(), memberPart<&Column::htmlValue>()},
        std::span(editRows),
        std::span(inkEditRows),
        std::span(dropDownListRows),
        std::span(checkBoxRows),
        std::span(radioButtonsRows),
        std::span(dropDownReportRows),
        std::span(editMaskRows),
        std::span(inkRows),
        std::span(criteriaRows),
        AttributeTable::Part{backgroundAttributes(), memberPart<&Column::background>()},
        AttributeTable::Part{fontAttributes(), memberPart<&Column::font>()},
        std::span(tabRows),
        std::span(sourceRows),
        AttributeTable::Part{gobAccessibilityAttributes(), memberPart<Column, &RVGob::accessible>()},
    };
    return table;
}

}  // namespace rowvane
